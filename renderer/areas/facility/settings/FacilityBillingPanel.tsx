/*
 * Lays out the cards for settings that hold for the whole facility and loads the facility's record
 * once for those that need it. The name, the two management switches and the billing card get
 * their values from that record; the timezone, roster and links cards get just the facility id.
 * The cards are drawn even while the record is loading or has failed, with undefined values in
 * place of the missing ones, and a failed load adds a notice above them.
 */
import { getFacilityId } from '#core/session/sessionStore';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { facilitySettingsService } from '../services/facilitySettingsService';
import { BillingCard } from './BillingCard';
import { FacilityNameSetting } from './FacilityNameSetting';
import { FacilityTimezoneCard } from './FacilityTimezoneCard';
import { LinksCard } from './LinksCard';
import { ManagementSetting } from './ManagementSetting';
import { ReferralSharingCard } from './ReferralSharingCard';
import { RosterAutoAssignCard } from './RosterAutoAssignCard';
import { SettingList } from './Setting';

/**
 * The kinds of change that concern this record. Kept outside the component so that useLoaded is
 * given the same array on every render.
 */
const SETTINGS = [
  'name',
  'birth-management',
  'death-management',
  'billing',
  'discount-approval-threshold',
] as const;

/** What holds for the whole facility. Each line is saved by itself and says at once what came of it. */
export function FacilityBillingPanel() {
  const facilityId = getFacilityId() ?? '';
  // The id is given as the choice as well as used in the request, which ties the loaded record to
  // the facility it was read for.
  const facility = useLoaded({
    choice: [facilityId],
    load: signal => facilitySettingsService.getSettings(facilityId, signal),
    changes: SETTINGS,
  });
  // Undefined until the record is there. The children must take that as "not known" and not as
  // "off" or "empty", which is why the optional values below are passed on without a default.
  const { data: settings } = facility;
  return (
    <>
      {settings ? (
        <Oldness from={facility} />
      ) : (
        !facility.loading && (
          <LoadFailed
            what="The facility’s record could not be loaded, so these settings cannot be changed now."
            error={facility.error}
            onRetry={facility.reload}
            busy={facility.refreshing}
          />
        )
      )}
      <div className="fs-cards">
        <div>
          <PageCard title="Facility">
            <SettingList>
              <FacilityNameSetting facilityId={facilityId} name={settings?.name} />
              <FacilityTimezoneCard facilityId={facilityId} />
            </SettingList>
          </PageCard>
          <PageCard title="What this facility does">
            <SettingList>
              <ManagementSetting of="births" facilityId={facilityId} enabled={settings?.hasBirthManagement} />
              <ManagementSetting of="deaths" facilityId={facilityId} enabled={settings?.hasDeathManagement} />
              <RosterAutoAssignCard facilityId={facilityId} />
            </SettingList>
          </PageCard>
          <LinksCard facilityId={facilityId} />
        </div>
        <div>
          <BillingCard facilityId={facilityId} settings={settings} />
          <ReferralSharingCard />
        </div>
      </div>
    </>
  );
}
