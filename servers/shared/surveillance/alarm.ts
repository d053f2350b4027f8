import { counted } from '#core/display/counts';
import type { Call } from '#servers/kit/routes';
import type { AlertRuleRow } from '#servers/sample/surveillance/alertRules';
import type { AlertRow } from '#servers/sample/surveillance/alerts';
import { AREAS, COUNTRY_NAMES, REGIONS } from '#servers/sample/surveillance/areas';
import type { SurveillanceEventRow } from '#servers/sample/surveillance/events';
import type { ReportingFacility } from '#servers/sample/surveillance/facilities';
import { groupsOf } from '../reports/days';
import { cases, sum } from './figures';
import { addDays, greenwichToday } from './period';
import { indicatorTable } from './programmes';

/** The gravest first. */
export const GRAVITY = ['critical', 'alert', 'watch'];
const gravityOf = ({ severity }: { severity: string }) => GRAVITY.indexOf(severity) + 1 || GRAVITY.length + 1;

/** Where a rule looks: region and district of its place, and what people call it. */
export function placeOf(call: Call, { geographyLevel, geographyCode, countryCode }: AlertRuleRow) {
  const code = geographyCode ?? '';
  if (geographyLevel === 'region')
    return {
      regionCode: code,
      districtCode: '',
      _id: '',
      name: REGIONS.find(each => each.code === code)?.name,
    };
  if (geographyLevel === 'district') {
    const area = AREAS.find(each => each.code === code);
    return { regionCode: area?.regionCode ?? '', districtCode: code, _id: '', name: area?.name };
  }
  if (geographyLevel === 'facility') {
    const facility = call.table<ReportingFacility>('facilities').get(code);
    return facility && { ...facility, name: facility.name };
  }
  return { regionCode: '', districtCode: '', _id: '', name: COUNTRY_NAMES[countryCode] };
}

const FIELDS = { region: 'regionCode', district: 'districtCode', facility: 'facilityId' } as const;
const isWithin =
  ({ geographyLevel, geographyCode, countryCode }: AlertRuleRow) =>
  (event: SurveillanceEventRow) => {
    const field = FIELDS[geographyLevel as keyof typeof FIELDS];
    return event.countryCode === countryCode && (!field || event[field] === geographyCode);
  };

const isSilent = ({ suppression }: AlertRuleRow, day: string) =>
  suppression?.enabled === true &&
  (!suppression.startDate || suppression.startDate <= day) &&
  (!suppression.endDate || suppression.endDate >= day);

const dayText = (day: string) =>
  new Date(day).toLocaleDateString('en-GB', { day: 'numeric', month: 'short', timeZone: 'UTC' });

const NAMED = 3;

/** "38 in Morobe and 4 in Madang": the name of a country tells nobody where to go. */
function whereText(districts: readonly (readonly [code: string, count: number])[]): string {
  const nameOf = (code: string) => AREAS.find(each => each.code === code)?.name ?? code;
  if (districts.length === 1) return `all in ${nameOf(districts[0]![0])}`;
  const places = districts.map(([code, count]) => `${count} in ${nameOf(code)}`);
  const others = districts.slice(NAMED);
  const last =
    others.length > 1
      ? `${sum(others, ([, count]) => count)} in ${others.length} other districts`
      : places.pop();
  return `${places.slice(0, NAMED).join(', ')} and ${last}`;
}

/** What an alert says of the cases, which may grow as long as reports come in. */
function findingOf(
  { geographyLevel }: AlertRuleRow,
  place: string | undefined,
  day: string,
  own: readonly SurveillanceEventRow[],
  baselineValue: number,
) {
  const observedValue = cases(own);
  const districts = [...groupsOf(own, event => event.districtCode)]
    .map(([code, told]) => [code, cases(told)] as const)
    .sort(([, a], [, b]) => b - a);
  const where = geographyLevel === 'district' ? '' : `, ${whereText(districts)}`;
  const count = `${counted(observedValue, 'case')} on ${dayText(day)}`;
  return {
    description: `${place} · ${count}${where}, usual ${baselineValue}`,
    districtCodes: districts.map(([code]) => code),
    observedValue,
    baselineValue,
  };
}

/**
 * The days, and the indicators of each, of which something has come in since this was last asked: also of days long over,
 * whose reports were late. The newest day comes first.
 */
function newsOf(call: Call, latest: readonly string[]) {
  const looks = call.table<{ _id: string; at: string }>('alert-evaluations');
  const last = looks.get('last');
  const at = new Date().toISOString();
  const came = [...call.table('events').between('updatedAt', (last?.at ?? '0').toLowerCase(), '~')];
  if (last) looks.update('last', { at });
  else looks.add({ _id: 'last', at });
  const told = new Set(came.map(event => `${event.indicatorCode} ${event.eventDate}`));
  return {
    days: [...new Set([...latest, ...came.map(event => String(event.eventDate))])].sort().reverse(),
    isNews: (indicatorCode: string, day: string) => told.has(`${indicatorCode} ${day}`),
  };
}

/**
 * Raises an alert wherever a rule finds as many cases on a day as it allows at most, also on the running day, on which
 * there can only be more. One alert speaks for a day and place, and grows with the cases; a milder one keeps no graver
 * one back, and one that is settled none with more cases. Whoever asks for it has the running day looked at in any case,
 * and else the one before: a rule may be younger than its cases.
 */
export function evaluateRules(call: Call, isAsked = false): AlertRow[] {
  const today = greenwichToday();
  const latest = isAsked ? [today, addDays(today, -1)] : [];
  const { days, isNews } = newsOf(call, latest);
  const first = days.at(-1);
  if (!first) return [];
  const rules = call
    .table<AlertRuleRow>('alert-rules')
    .all()
    .filter(rule => rule.isEnabled && !isSilent(rule, today))
    .sort((a, b) => gravityOf(a) - gravityOf(b));
  const longest = Math.max(0, ...rules.map(rule => rule.baselineWindowDays));
  // A warning waits for nobody's word on who is who: two records that may be one patient count as two here.
  const rows = [...call.table('events').between('eventDate', addDays(first, -longest), '~')];
  const events = groupsOf(
    (rows as unknown as SurveillanceEventRow[]).filter(event => !event.duplicateOf),
    event => event.indicatorCode,
  );
  const alerts = call.table<AlertRow>('alerts');
  const raised: AlertRow[] = [];
  for (const rule of rules) {
    const indicator = indicatorTable(call, rule.countryCode).get(rule.indicatorId);
    const place = placeOf(call, rule);
    if (!indicator || !place) continue;
    const byDay = groupsOf((events.get(indicator.code) ?? []).filter(isWithin(rule)), each => each.eventDate);
    const geographyCode = rule.geographyCode ?? rule.countryCode;
    let isLatestTold = false;
    for (const day of days) {
      const own = byDay.get(day);
      if (!own || !(isNews(indicator.code, day) || (latest.includes(day) && !isLatestTold))) continue;
      const window = rule.baselineWindowDays;
      const since = addDays(day, -window);
      const before = [...byDay].flatMap(([date, told]) => (date < day && date >= since ? told : []));
      const baselineValue = Math.round((cases(before) / window) * 10) / 10;
      const from = rule.thresholdValue ?? baselineValue * (1 + Number(rule.thresholdPercent) / 100);
      const finding = findingOf(rule, place.name, day, own, baselineValue);
      const { observedValue } = finding;
      if (observedValue === 0 || observedValue < from) continue;
      isLatestTold ||= latest.includes(day);
      const known = alerts
        .by('observedDate', day)
        .filter(each => each.indicatorCode === indicator.code && each.geographyCode === geographyCode);
      for (const alert of known)
        if (alert.status !== 'resolved' && alert.observedValue !== observedValue)
          alerts.update(alert._id, { ...finding, grownAt: new Date().toISOString() });
      const isTold = known.some(
        alert =>
          gravityOf(alert) <= gravityOf(rule) &&
          (alert.status !== 'resolved' || alert.observedValue >= observedValue),
      );
      if (isTold) continue;
      raised.push(
        alerts.add({
          ...finding,
          raisedValue: observedValue,
          title: `${indicator.name} above ${rule.thresholdValue == null ? 'baseline' : 'threshold'}`,
          programCode: indicator.programCode,
          indicatorCode: indicator.code,
          countryCode: rule.countryCode,
          regionCode: place.regionCode,
          districtCode: place.districtCode,
          geographyCode,
          geographyLevel: rule.geographyLevel,
          severity: rule.severity,
          status: 'new',
          observedDate: day,
        }),
      );
    }
  }
  return raised;
}
