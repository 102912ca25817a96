#pragma once
#include "Tarvek/Err.h"

class ADocument;
class StairsElement;

// A stairs that repeats itself up to a level becomes real stairs: storeys between levels that follow each other make
// one multistory stairs, any other storey a copy at an offset. 1 when a stairs could not be converted; it then repeats
// itself as before.
namespace MultistoryStairsUtils {

Err upgradeOldMSToNewInDocument(ADocument* aDoc);  // regenerates
Err upgradeSelectedOldMSToNew(StairsElement* stairsElement);

}  // namespace MultistoryStairsUtils
