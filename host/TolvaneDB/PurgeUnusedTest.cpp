/*
 * Gives the registered PurgeUnusedTest objects their one shared list.
 */
#include "TolvaneDB/PurgeUnusedTest.h"

REGISTERED_LIST(PurgeUnusedTest)
