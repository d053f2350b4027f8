/*
 * Shows a facility's rules for how much history goes with a referral: as a form to the Super
 * Admin, as plain rows to everybody else. The card loads the settings and hands the same object to
 * whichever view applies. In the form, edits from every control gather in one place until Save is
 * pressed. Saving checks the days, reads the server's rules again, merges the changed fields into
 * them and sends the result, and the server's answer becomes the form's new starting point.
 */
import { Button, Checkbox, Select } from '@mantine/core';
import { SHARING_PRESETS } from '#areas/referrals/services/historyScope';
import type { ReferralSettings } from '#areas/referrals/services/referral';
import { referralsService } from '#areas/referrals/services/referralsService';
import { usePermissions } from '#core/access/accessControl';
import { Tag } from '#ui/badges/Tag';
import { vocabulary } from '#ui/badges/vocabulary';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { NumberField } from '#ui/inputs/NumberField';
import { isHeldBack } from '#ui/inputs/typedEntry';
import { PageCard } from '#ui/page/PageCard';
import { useEdits } from '#ui/settings/useEdits';
import { Setting, SettingList, SettingOutcome, useSettingSave } from './Setting';

/**
 * The codes are also the keys into `defaultPresets`. Both views draw one line per code, so a
 * pathway added here appears in each of them, reading 'episode' until a preset is stored for it.
 */
export const REFERRAL_PATHWAYS = vocabulary({
  inter_facility: ['Referral to another facility'],
  emergency: ['Emergency referral'],
  back_referral: ['Returning a patient (back-referral)'],
  external: ['Referral outside Velto (printed)'],
});
const APPROVAL_MODES = vocabulary({
  above_ceiling: ['When a clinician shares more than allowed'],
  always: ['For every referral to another facility (not emergencies)'],
  none: ['Never'],
});
/**
 * 'custom' cannot be picked as a default or as the ceiling. Should it be stored all the same,
 * `presetLabel` finds no label for it and shows the bare key.
 */
const PRESETS = SHARING_PRESETS.filter(({ key }) => key !== 'custom').map(({ key, label }) => ({
  value: key as string,
  label: label as string,
}));

const ABOUT =
  'How much of a patient’s history goes with a referral from this facility. The safety summary (allergies, active problems and medicines) always goes. ';
/**
 * This text and `ONWARD` serve both as row names in the read-only view and as checkbox labels in
 * the form, so the two views keep the same wording.
 */
const SENSITIVE =
  'Allow sensitive information (mental health, HIV, reproductive health…) to be shared, with the patient’s explicit consent';
const ONWARD = 'Let Admins allow a receiving facility to pass this facility’s records on to others';

/**
 * An unknown key is shown as it is, so that a stored value never vanishes from the page; a missing
 * one gives an empty text.
 */
const presetLabel = (key: string | undefined) =>
  PRESETS.find(({ value }) => value === key)?.label ?? key ?? '';

/**
 * One limit for the check, its error message and the number field, which have to agree.
 */
const MOST_DAYS = 365;

interface EditedRules extends Omit<ReferralSettings, 'liveShareDaysAfterClose'> {
  /** "" while nobody can read what was typed, which is not 0. */
  liveShareDaysAfterClose?: number | '';
}

/**
 * Narrows edited rules to ones that may be sent. Missing days count as 0 and pass; "" fails
 * because it is no number. So 0 and 365 pass, while 366, -1 and 1.5 do not.
 */
const hasDays = (rules: EditedRules): rules is ReferralSettings => {
  const { liveShareDaysAfterClose: days = 0 } = rules;
  return typeof days === 'number' && Number.isInteger(days) && days >= 0 && days <= MOST_DAYS;
};

/** For everybody else: what holds, in words. */
function Rules({ of: settings }: { of: ReferralSettings }) {
  // Without any stored presets each pathway falls back to 'episode' below, the same fallback as in
  // the form, so both views tell the same story.
  const { defaultPresets = {}, clinicianCeiling, approvalMode, liveShareDaysAfterClose } = settings;
  // The first text of each pair is also the React key of its row, so no two rows may share a name.
  const rows: [string, string][] = [
    ...REFERRAL_PATHWAYS.codes.map((pathway): [string, string] => [
      REFERRAL_PATHWAYS.label(pathway),
      presetLabel(defaultPresets[pathway] ?? 'episode'),
    ]),
    ['Most a clinician may share without approval', presetLabel(clinicianCeiling)],
    ['Admin approval', APPROVAL_MODES.label(approvalMode)],
    ['Keep sharing new results after the referral closes (days)', String(liveShareDaysAfterClose ?? 0)],
    [SENSITIVE, settings.allowSensitive ? 'Yes' : 'No'],
    [ONWARD, settings.allowOnwardSharing ? 'Yes' : 'No'],
  ];
  return (
    <SettingList>
      {rows.map(([name, value]) => (
        <Setting key={name} name={name}>
          <span className="fs-value">{value}</span>
        </Setting>
      ))}
    </SettingList>
  );
}

/** Sends the rules whole; what a colleague has changed since stays where this person changed nothing. */
async function saveRules(edited: ReferralSettings, saved: EditedRules): Promise<ReferralSettings> {
  // Read just before writing, because the update carries all seven fields: sending the values
  // loaded when the form was opened would put back whatever has changed in the meantime.
  const { settings: now } = await referralsService.getReferralSettings();
  // Compared as JSON text because `defaultPresets` is a new object after each edit and would never
  // be identical. Fields are compared whole: one changed pathway makes all of `defaultPresets`
  // count as changed.
  const isChanged = (name: keyof ReferralSettings) =>
    JSON.stringify(edited[name]) !== JSON.stringify(saved[name]);
  // With 7 days saved, 14 typed and 30 on the server by now, 14 is sent. Had the 7 been left
  // alone, the server's 30 would be sent back unchanged.
  const value = <Name extends keyof ReferralSettings>(name: Name) => (isChanged(name) ? edited : now)[name];
  // `autoApproveRecordsRequests` has no control in this form, so it never differs from what was
  // saved and goes back with the server's current value. It is listed so that the rules sent are
  // whole.
  const answer = await referralsService.updateReferralSettings({
    defaultPresets: value('defaultPresets'),
    clinicianCeiling: value('clinicianCeiling'),
    approvalMode: value('approvalMode'),
    allowSensitive: value('allowSensitive'),
    allowOnwardSharing: value('allowOnwardSharing'),
    autoApproveRecordsRequests: value('autoApproveRecordsRequests'),
    liveShareDaysAfterClose: value('liveShareDaysAfterClose'),
  });
  return answer.settings;
}

/**
 * Edits the rules as one set: nothing is sent before Save, which stays disabled while nothing has
 * changed or a save is running.
 */
function RulesForm({ of: loaded }: { of: ReferralSettings }) {
  const form = useEdits<EditedRules>(loaded);
  useUnsaved(form.dirty > 0);
  const save = useSettingSave(
    async () => {
      const { edited, saved } = form;
      // An empty answer shows no outcome, since `SettingOutcome` draws nothing for an empty text.
      if (!edited || !saved) return '';
      // Thrown before any request goes out, so a bad number of days holds back the whole save,
      // including the other fields.
      if (!hasDays(edited))
        throw new Error(`The days after the referral closes are a whole number from 0 to ${MOST_DAYS}.`);
      // What is kept is the server's answer, not what was typed, because the merge may have
      // brought in a colleague's values. If the save throws, neither this line nor the next runs,
      // and the edits stay in the form.
      form.keep(await saveRules(edited, saved));
      form.discard();
      return 'Saved.';
    },
    { failed: 'Could not save.' },
  );
  // Falls back to the loaded rules for as long as the form holds no edited ones, so the controls
  // always have something to show.
  const edited = form.edited ?? loaded;
  // Every control goes through here. Clearing the last outcome keeps "Saved." from standing beside
  // values that are not saved yet.
  const change = (changes: EditedRules) => {
    form.change(changes);
    save.clear();
  };
  const presets = edited.defaultPresets ?? {};
  // Spread first into each select, so a later prop wins: the approval select replaces the width of
  // 190 with 330 for its longer sentences. As deselecting is off, the `value &&` checks merely
  // pass over an empty value.
  const choice = { w: 190, allowDeselect: false, disabled: save.busy };
  return (
    <>
      <SettingList>
        {REFERRAL_PATHWAYS.codes.map(pathway => {
          const name = `Default — ${REFERRAL_PATHWAYS.label(pathway)}`;
          return (
            <Setting key={pathway} name={name}>
              <Select
                {...choice}
                aria-label={name}
                data={PRESETS}
                value={presets[pathway] ?? 'episode'}
                onChange={value => value && change({ defaultPresets: { ...presets, [pathway]: value } })}
              />
            </Setting>
          );
        })}
        <Setting name="Most a clinician may share without approval">
          <Select
            {...choice}
            aria-label="Most a clinician may share without approval"
            data={PRESETS}
            value={edited.clinicianCeiling ?? null}
            onChange={value => value && change({ clinicianCeiling: value })}
          />
        </Setting>
        <Setting name="Admin approval">
          <Select
            {...choice}
            w={330}
            aria-label="Admin approval"
            comboboxProps={{ width: 360, position: 'bottom-end' }}
            data={APPROVAL_MODES.options}
            value={edited.approvalMode ?? null}
            onChange={value => value && change({ approvalMode: value as ReferralSettings['approvalMode'] })}
          />
        </Setting>
        <Setting name="Keep sharing new results after the referral closes (days)">
          <NumberField
            aria-label="Keep sharing new results after the referral closes (days)"
            w={110}
            min={0}
            max={MOST_DAYS}
            decimals={0}
            disabled={save.busy}
            value={edited.liveShareDaysAfterClose ?? 0}
            onChange={days => change({ liveShareDaysAfterClose: days })}
          />
        </Setting>
      </SettingList>
      <Checkbox
        my="sm"
        label={SENSITIVE}
        disabled={save.busy}
        checked={edited.allowSensitive === true}
        onChange={event => change({ allowSensitive: event.currentTarget.checked })}
      />
      <Checkbox
        mb="sm"
        label={ONWARD}
        disabled={save.busy}
        checked={edited.allowOnwardSharing === true}
        onChange={event => change({ allowOnwardSharing: event.currentTarget.checked })}
      />
      <div className="fs-save">
        <SettingOutcome of={save} />
        <Button
          size="xs"
          disabled={form.dirty === 0 || save.busy}
          onClick={event => !isHeldBack(event) && void save.run()}
        >
          {save.busy ? 'Saving…' : 'Save'}
        </Button>
      </div>
    </>
  );
}

/** How much of a patient's history goes along with a referral. */
export function ReferralSharingCard() {
  // Decides which of the two views is drawn, and whether the tag explains why nothing can be
  // changed.
  const { isSuperAdmin } = usePermissions();
  const loaded = useLoaded({
    load: async signal => (await referralsService.getReferralSettings(signal)).settings,
    changes: ['referral-settings'],
  });
  return (
    <PageCard
      title="Referral sharing"
      tools={!isSuperAdmin && <Tag color="neutral">Only the Super Admin can change this.</Tag>}
    >
      <p className="fs-about">{ABOUT}</p>
      <Loaded from={loaded} failed="The rules for sharing could not be loaded.">
        {settings => (isSuperAdmin ? <RulesForm of={settings} /> : <Rules of={settings} />)}
      </Loaded>
    </PageCard>
  );
}
