import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { AlertRow } from '#servers/sample/surveillance/alerts';
import { AREAS } from '#servers/sample/surveillance/areas';
import type { SurveillanceEventRow } from '#servers/sample/surveillance/events';
import type { ReportingFacility } from '#servers/sample/surveillance/facilities';
import { villageOf } from '#servers/sample/surveillance/villages';
import { undecidedEvents } from './pairs';
import { addDays } from './period';

interface Seeing {
  countries?: string[];
  geoLevel?: string;
  geoCodes?: string[];
}

const countriesOf = (call: Call) => (call.user as Seeing).countries ?? ['PG'];

/** Whether somebody has to do with a country at all. */
export const includesCountry = (call: Call, code: string): boolean => countriesOf(call).includes(code);

/** The country that a request is about: the one that it names, if its author may see it, else their own. */
export function countryOf(call: Call): string {
  const asked = call.query.countryCode?.toUpperCase();
  if (!asked) return countriesOf(call)[0] ?? 'PG';
  return includesCountry(call, asked) ? asked : refuse(403, 'Your account does not include this country');
}

const fields = { region: 'regionCode', district: 'districtCode', facility: '_id' } as const;
const LEVELS = ['country', ...Object.keys(fields)];

/**
 * The level of the areas for which somebody is told sums. Of an area wider than their own they see a part, which would pass
 * for all of it on their screen and in their files.
 */
export function levelOf(call: Call, asked: string): string {
  const { geoLevel = 'country' } = call.user as Seeing;
  return LEVELS.indexOf(asked) < LEVELS.indexOf(geoLevel) ? geoLevel : asked;
}

/** Whether the session reaches a place. What a request asks for only narrows that, and never widens it. */
export function maySee(
  call: Call,
  place: { regionCode: string; districtCode: string; _id: string },
): boolean {
  const { geoLevel = 'country', geoCodes = [] } = call.user as Seeing;
  const field = fields[geoLevel as keyof typeof fields];
  return !field || geoCodes.includes(place[field]);
}

/** What is counted, and for which programme, holds in the whole country: only who is responsible for all of it decides. */
export const forCountry =
  <Asked extends Call, Answered>(handler: (call: Asked) => Answered) =>
  (call: Asked): Answered =>
    ((call.user as Seeing).geoLevel ?? 'country') === 'country'
      ? handler(call)
      : refuse(403, 'Only who is responsible for the whole country may change this');

/** The same for what concerns a district as a whole: those who report for one of its facilities read it too. */
function maySeeDistrict(call: Call, regionCode: string, districtCode: string): boolean {
  const { geoLevel, geoCodes = [] } = call.user as Seeing;
  if (geoLevel !== 'facility') return maySee(call, { regionCode, districtCode, _id: '' });
  const facilities = call.table<ReportingFacility>('facilities');
  return geoCodes.some(code => code === districtCode || facilities.get(code)?.districtCode === districtCode);
}

type AlertPlace = Pick<AlertRow, 'regionCode' | 'districtCode' | 'districtCodes' | 'geographyCode'>;

/** Where the cases of an alert are. */
export const districtsOf = ({ districtCodes, districtCode, geographyCode }: AlertPlace): readonly string[] =>
  districtCodes ?? [districtCode || geographyCode];

const regionOf = (district: string) => AREAS.find(({ code }) => code === district)?.regionCode;

const reaches = (call: Call, alert: AlertPlace) => (code: string) =>
  maySeeDistrict(call, regionOf(code) ?? alert.regionCode, code);

/** Whether an alert has cases where the session reaches; one of a single facility is told to its whole district. */
export const maySeeAlert = (call: Call, alert: AlertPlace & Pick<AlertRow, 'countryCode'>): boolean =>
  includesCountry(call, alert.countryCode) && districtsOf(alert).some(reaches(call, alert));

/** What is settled is settled for everybody: whoever ends an alert sees all of its cases. */
export const seesWholeAlert = (call: Call, alert: AlertPlace): boolean =>
  districtsOf(alert).every(reaches(call, alert));

/** The facilities that a request is about: what its author may see, and of that what the parameters ask for. */
export function facilitiesOf(
  call: Call,
  asked = call.query,
): (ReportingFacility & { readonly _id: string })[] {
  const { regionCode, districtCode, villageCode, facilityId, facilityType } = asked;
  const country = countryOf(call);
  const type = facilityType === 'laboratory' ? 'lab' : facilityType;
  return call
    .table<ReportingFacility>('facilities')
    .all()
    .filter(
      each =>
        each.countryCode === country &&
        maySee(call, each) &&
        (!regionCode || each.regionCode === regionCode) &&
        // Whoever sees one facility alone may have no other code than its own to name the district with.
        (!districtCode || [each.districtCode, each._id].includes(districtCode)) &&
        (!villageCode || villageOf(each) === villageCode) &&
        (!facilityId || each._id === facilityId) &&
        (!type || type === 'all' || each.facilityType === type),
    );
}

/** The same for what is told of districts as a whole: those who report for one facility read it of all the others there. */
export function facilitiesOfDistricts(call: Call): ReturnType<typeof facilitiesOf> {
  const own = facilitiesOf(call);
  if ((call.user as Seeing).geoLevel !== 'facility') return own;
  const districts = new Set(own.map(each => each.districtCode));
  const all = call.table<ReportingFacility>('facilities').all();
  return all.filter(each => districts.has(each.districtCode));
}

/** What those facilities have sent from one day to another, both included: also what tells of a case once more. */
export function sentEvents(
  call: Call,
  from: string,
  to: string,
  facilities = facilitiesOf(call),
): SurveillanceEventRow[] {
  const places = new Set(facilities.map(each => each._id));
  const rows = call
    .table<SurveillanceEventRow>('events')
    .between('eventDate', `${addDays(from, -1)}~`, `${to}~`);
  return [...rows].filter(row => places.has(String(row.facilityId))) as unknown as SurveillanceEventRow[];
}

/** The same for whatever counts: each case once, and none of which that is still to be decided. */
export function eventsOf(
  call: Call,
  from: string,
  to: string,
  facilities = facilitiesOf(call),
): SurveillanceEventRow[] {
  const undecided = undecidedEvents(call);
  return sentEvents(call, from, to, facilities).filter(
    event => !event.duplicateOf && !undecided.has(event._id),
  );
}
