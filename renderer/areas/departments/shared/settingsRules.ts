import { asNumber } from '#core/kit/answers';
import { ED_TARGET_FIELDS } from '../services/edTargets';
import type { DepartmentSettings } from '../services/workspace/settings';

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
