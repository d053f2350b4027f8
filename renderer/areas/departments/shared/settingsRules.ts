import { asNumber } from '#core/kit/answers';
import type { DepartmentSettings } from '../services/workspace/settings';

/** Within how many minutes the emergency department wants to act. */
export const ED_TARGET_FIELDS = [
  { key: 'triage', label: 'Door to triage', usual: 15 },
  { key: 'level_1', label: 'Level 1', usual: 0 },
  { key: 'level_2', label: 'Level 2', usual: 15 },
  { key: 'level_3', label: 'Level 3', usual: 60 },
  { key: 'level_4', label: 'Level 4', usual: 120 },
  { key: 'level_5', label: 'Level 5', usual: 240 },
] as const;
type Target = (typeof ED_TARGET_FIELDS)[number]['key'];
type Entered = number | '';

export interface SettingsForm extends Record<Target, Entered> {
  smsReminders: boolean;
  headApprovesConsultations: boolean;
  stiReportPaperLayout: boolean;
  /** "block", "warn", or nothing where the facility decides. */
  missingForms: string;
  defaulterDays: Entered;
  artLtfuDays: Entered;
  sunsetAfterDays: Entered;
}

const entered = (value: unknown): Entered => asNumber(value) ?? '';

export const settingsForm = (settings: DepartmentSettings): SettingsForm => ({
  smsReminders: settings.smsReminders === true,
  headApprovesConsultations: settings.headApprovesConsultations === true,
  stiReportPaperLayout: String(settings.stiReportPaperLayout) === 'true',
  missingForms:
    typeof settings.enforceRequiredForms === 'boolean'
      ? settings.enforceRequiredForms
        ? 'block'
        : 'warn'
      : '',
  defaulterDays: entered(settings.defaulterDays),
  artLtfuDays: entered(settings.artLtfuDays),
  sunsetAfterDays: entered(settings.sunsetAfterDays),
  ...(Object.fromEntries(
    ED_TARGET_FIELDS.map(({ key }) => [key, entered(settings.edTargets?.[key])]),
  ) as Record<Target, Entered>),
});

/** What is sent: only what this kind of department has. Of a number that was taken back the server decides. */
export function settingsToSave(form: SettingsForm, specialtyModule: string): DepartmentSettings {
  const { smsReminders, headApprovesConsultations, stiReportPaperLayout, missingForms } = form;
  const days = specialtyModule === 'hiv_care' ? 'artLtfuDays' : 'defaulterDays';
  const targets = ED_TARGET_FIELDS.flatMap(({ key }) => (form[key] === '' ? [] : [[key, form[key]]]));
  return {
    smsReminders,
    headApprovesConsultations,
    enforceRequiredForms: missingForms ? missingForms === 'block' : null,
    ...(form[days] !== '' && { [days]: form[days] }),
    ...(form.sunsetAfterDays !== '' && { sunsetAfterDays: form.sunsetAfterDays }),
    ...(specialtyModule === 'sti' && { stiReportPaperLayout }),
    ...(specialtyModule === 'emergency' && { edTargets: Object.fromEntries(targets) }),
  };
}
