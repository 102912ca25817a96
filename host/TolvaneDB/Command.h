#pragma once
#include <functional>

#include "Tarvek/Err.h"

class ADocument;

// Does the work of one command of the user within the open transaction, whole or not at all. When it fails, the errors
// that it posted go to the document's reported failures, and the transaction can go on.
Err runCommand(ADocument& document, const std::function<Err()>& work);
