#pragma once
// The headers of the host that nearly every file of the module includes.
#include "Lumora/GCurve.h"
#include "Orbisk/CurveLoop.h"
#include "Tarvek/Precompiled.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/RegenStep.h"
