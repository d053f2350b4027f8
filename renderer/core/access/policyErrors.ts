import { asText, isRecord } from '#core/kit/answers';
import { parseDay, timeNow, toIsoDay } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';

const recordsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : undefined);

/** Why a change of features, levels or departments was refused, naming what stands in its way. */
export function describePolicyError(error: unknown): string {
  const data = isRecord(error) && isRecord(error.data) ? error.data : {};
  const message = apiErrorMessage(error, 'Something went wrong.');
  const blockers = data.code === 'FEATURE_HAS_LIVE_DATA' && recordsIn(data.blockers);
  if (blockers) {
    const counts = blockers.map(({ count, label }) => `${asText(count)} ${asText(label)}`);
    return `${message} (${counts.join(', ')})`;
  }
  const facilities = data.code === 'POLICY_CHANGE_HAS_LIVE_DATA' && recordsIn(data.facilities);
  if (facilities) {
    const names = facilities.map(({ facilityName, departments }) => {
      const listed = Array.isArray(departments) ? departments.map(asText).join(', ') : '';
      return asText(facilityName) + (listed && ` (${listed})`);
    });
    return `${message} ${names.join(', ')}`;
  }
  return message;
}

/** The moment at which a chosen day ("YYYY-MM-DD") begins here, as the servers take it. */
export const toStartOfDayIso = (day: string): string | undefined => parseDay(day)?.toISOString();

/** The last second of a chosen day here: until then an exception or an accreditation holds. */
export function toEndOfDayIso(day: string): string | undefined {
  const end = parseDay(day);
  end?.setHours(23, 59, 59);
  return end?.toISOString();
}

/** The local day 24 hours from now. */
export const tomorrowDateString = (): string => toIsoDay(new Date(timeNow().getTime() + 86_400_000));
