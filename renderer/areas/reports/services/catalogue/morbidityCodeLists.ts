import { diagnosisCodes } from '#areas/patients/services/diagnosisCodes';
import { asText, type Fields, listOf, nameIn } from '#core/kit/answers';
import { getCurrentUser } from '#core/session/sessionUser';

/** What a row of the morbidity report counts. */
export const MORBIDITY_ROW_KIND_LABELS: Readonly<Record<string, string>> = {
  diagnosis: 'Diagnosis',
  also_coded: 'Also coded',
  summary: 'Summary',
};

const PLATFORM_ADMIN = /^platform admin$/;

/** Only they may compare countries. */
function isPlatformAdministrator(): boolean {
  const user: Fields = getCurrentUser() ?? {};
  const roles = [user.role, ...(Array.isArray(user.roles) ? user.roles : [])];
  return roles.some(role => PLATFORM_ADMIN.test(nameIn(role).trim().toLowerCase()));
}

export interface CodeListOption {
  /** Empty for the list by which the facility reports. */
  value: string;
  label: string;
}

/** By which lists of codes diagnoses can be counted here. */
export async function getMorbidityCodeListOptions(): Promise<CodeListOption[]> {
  const settings = await diagnosisCodes.getEffectiveSettings();
  const lists = listOf(settings, 'sets').filter(list => list.isEnabled);
  const reporting = asText(settings.reportingKey) || asText(settings.primaryKey);
  const first = lists.find(list => list.codeSetKey === reporting);
  return [
    { value: '', label: first ? `Reporting list (${asText(first.name)})` : 'Reporting list' },
    ...lists
      .filter(list => list !== first)
      .map(list => ({
        value: asText(list.codeSetKey),
        label: asText(list.name) || asText(list.codeSetKey),
      })),
    ...(isPlatformAdministrator() ? [{ value: 'WHO_ICD10', label: 'WHO ICD-10 (cross-country)' }] : []),
  ];
}
