// Stored documents name these upgrades for ever.
#include "Tarvek/RuntimeClass.h"
#include "Tarvek/VerifyFieldProperties.h"
#include "TolvaneDB/DocumentUpgrade.h"
#include "fixtures/OlderDocument.h"

namespace {

TEST(RegisteredUpgrades, NamedOnesKeepTheirReleaseGuidAndOrder) {
  const std::set<std::string> expected{
      "5 9B0681FB-9AE1-48A5-98FC-046D0729F5E0 AddComponentBasedStairsRelatedTypes < TrackStairsRelatedTypes",
      "5 3CD38653-7F56-4768-8B4D-2DA1689DF2A4 AddStairsEditModeMgrAppInfo",
      "5 94AC4884-F9CF-4108-A610-AB3E0909C1E0 AdjustStairsRelatedTypesDefaultParameters"
      " < AddComponentBasedStairsRelatedTypes",
      "5 2ACF479A-AEC1-4F91-9169-0FF75DDBF1E1 Convert2013StairsObjectStyles < Add2013StairsSubCategories",
      "5 FCCDF36F-100A-453F-9F35-42F4997390A7 CopyContRailCutObjectStylesFromRailing"
      " < Add2013RailingCutSubCategories",
      "5 6C497B39-56BF-415E-AB1C-233256449CE0 CopyContRailObjectStylesFromRailing"
      " < Add2013RailingSubCategories",
      "5 47B733C0-782E-4CA8-999C-35F6AE11AABA InitializeTextTypeForStairsPathType",
      "5 6F22D62A-8206-4F79-A08D-F8CA8BB61D00 RemoveStairsAboveCutCategory < Convert2013StairsObjectStyles",
      "5 860B520C-4F3E-4EFE-A36E-AED2E84D27BE StairsElementGroupMembership",
      "5 5CDB140E-52F5-4819-B391-2E9061025D88 TrackStairsRelatedTypes",
      "5 42D19E50-3B1F-4286-93A3-166F3DF0A6A9 UpgradeOldRailingInstanceAndType",
      "5 F64633CB-BA90-46FD-B2A9-7A00E92F370D UpgradeOldStairsGeometry < Convert2013StairsObjectStyles",
      "6 5D0F77AE-65C5-4DF2-AAD1-D6B01D90A418 AddHandRailType < Add2013RailingSubCategories",
      "6 844295E8-416D-4676-A0BA-802654D615A8 AddPrevNextRunDragHandles",
      "6 4EA94CA1-8878-4D9E-B4A7-844BD73EC37C AddRunSupportExterior2DReferenceCurves",
      "6 F0A19665-31BD-4BA9-B67C-FDAEDD6A76C1 AddTopRailType < Add2013RailingSubCategories",
      "6 BF3FA1E6-97B8-490E-B680-DAE340C3A0D9 AddUShapeInnerMiddleDragLineHandler",
      "6 E9A716D6-A2F4-4A39-ACEC-763C9B00C5F0 ChangeStairsHideSharedGeomGStepType",
      "6 51AD588A-429A-4A41-8C1A-94E1FF44AC30 HandrailSupportsRegen",
      "6 E0973341-9967-47DB-92FD-4A03E1F16EC7 InitializeUShapeLandingMiddleLines",
      "6 71470011-380B-4490-9263-359A868260F6 RemoveHandRailTypesInFamilies < AddHandRailType",
      "6 8C4D725E-D01F-403F-A7FF-C3B78C0FFF8A RemoveTopRailTypesInFamilies < AddTopRailType",
      "6 87FD463B-7E6F-49B1-966E-1D0E5D1D7411 StairsElementPatternMembership",
      "6 2B7D684F-CC5E-40F8-9547-0A1BAADCC77F StairsMarkAllAtomsTouched < StairsElementGroupMembership",
      "6 08259260-E5C6-4CF4-AD7E-38F96FC27770 StairsRunLocationPathJustification",
      "6 D3D0674B-4500-4BAD-940F-192189C319DA SyncComponentPhaseIdsWithStairs",
      "6 45F6B0A1-3671-428B-A87B-3B8653374AE7 UpdateStairsRunMonolithicSupportGeometryTag",
      "8 48365942-61B3-424D-8D24-A5CFB7AC3764 RemoveBadTopRailTypesInProject",
      "9 008B3C5E-B46B-4B55-959B-491045E64493 CorrectDefaultStairsRunType",
      "9 B4FEF8BD-276F-4855-892A-74DF84A2129C RailSupportsNewHosts",
      "9 BD921BA7-FD34-46C6-B5E3-3007D2959DBC ResetTagsOfTerminationGInstaces",
      "10 56F01765-E32D-4BC5-827E-9B18D7BB3838 AddRailingSweepPathToRailingSym",
      "10 3140AB4E-2EBC-4298-9D8A-50C9E4A596F0 AddStairsComponentParentHostId",
      "10 50E991B3-BC54-4451-8129-E50908BEAFC1 StairsElementWithMultistroyUpToLevelUpgrade",
      "11 817AE866-CFE9-42BC-A159-23FA3DAA9474 MoveNonContinuousRailDataToInfoClass",
      "11 7BBEBAF8-BFAC-4A46-BC18-F7EC512EA012 RegenStairsSymBaseGStepUpgrader",
      "12 4DC2C7AD-9F76-4497-BDF2-4E7F0C585FA7 ReplaceRefByNameToRefByIdInBalusterInfoClass",
      "12 C9B86A04-9678-4D10-A8CB-9A9410FE7A41 TrackRailingsRelatedTypes",
      "16 FD855B61-807F-4F4D-BE03-A5CB0E29AF28 DeleteInvalidStairsComponent",
  };
  std::set<std::string> registered;
  for (const RegisterDagDocumentUpgrade* upgrade : RegisterDagDocumentUpgrade::all()) {
    const std::string name = upgrade->handle.name;
    if (name.starts_with("Add2013")) continue;  // the host's own
    std::string row = std::to_string(upgrade->handle.release) + " " + upgrade->guid.text() + " " + name;
    Arr<AString> prerequisites;
    upgrade->prerequisites(prerequisites);
    for (const AString& earlier : prerequisites) row += " < " + earlier.utf8();
    registered.insert(row);
  }
  EXPECT_EQ(registered, expected);
}

TEST(RegisteredUpgrades, NumberedAndObsoleteOnes) {
  std::multiset<std::pair<int, int>> numbers, expected{{129, 1}, {129, 2}};
  for (int number : {73,  287, 608, 631, 647, 648, 692, 719, 734, 735, 763,  778, 809,
                     812, 813, 833, 843, 846, 852, 879, 889, 890, 895, 1535, 1981})
    expected.insert({number, 0});
  for (const RegisterDocumentUpgrade* upgrade : RegisterDocumentUpgrade::all()) numbers.insert(upgrade->number);
  EXPECT_EQ(numbers, expected);

  const DD dictionary = DD::current();
  std::set<std::string> obsolete;
  for (const GUIDvalue& guid : dictionary.getObsoleteUpgrades()) obsolete.insert(guid.text());
  EXPECT_EQ(obsolete,
            (std::set<std::string>{"277EA2C2-9903-4AE5-8954-2F5754038507", "49D90F05-6B5B-4F79-AF70-467ED7875DD6",
                                   "4B656EE1-53BF-458E-9F85-47F4AEE65DFB", "817FC7CE-BBAE-4A80-8AD7-BD619CAD2AFD",
                                   "94A8EB81-9490-4223-8096-0C137E7E27E1", "BEC87267-04A9-4755-B025-5F0C442D4BE6",
                                   "DBA1B261-333C-4167-9AA3-D81F5A01F7B0", "E4A837E8-DCA6-4AD2-92BC-FBB2F99D85E7",
                                   "E8CCEA2D-55BA-4C83-82F4-1BD9512935B3", "E934026B-C3A4-44E0-9CDF-E0EDDDB9DF07"}));
  ASSERT_EQ(dictionary.getClassUpgrades().size(), 1u);
  EXPECT_EQ(dictionary.getClassUpgrades()[0].guid.text(), "04A2834F-7D5C-4E35-8876-A206C5B0254C");
}

TEST(FieldLayouts, EachObserverReportsItsType) {
  VerifyFieldProperties event;
  event.raise();
  const auto& records = event.getRecords();
  using Record = VerifyFieldProperties::TolvaneClass;
  EXPECT_EQ(records.size(), 107u);
  EXPECT_EQ(std::ranges::count(records, true, &Record::isGenerated), 25);
  EXPECT_EQ(std::ranges::count(records, ElementId::s_GetARunTimeClass(), &Record::runTimeClass), 29);
  // Only the two of HostOrLinkElementId declare another layout than they have.
  EXPECT_EQ(std::ranges::count_if(records,
                                  [](const Record& record) {
                                    return record.plainValueFlags && (record.size != record.declaredSize ||
                                                                      record.alignment != record.declaredAlignment);
                                  }),
            2);
}

}  // namespace
