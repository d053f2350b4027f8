import { formatDay, timeNow } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { type CsvLayout, toCsv } from '#ui/files/csv';
import type { SurveillanceEvent } from '../../services/surveillanceEvent';

/** What codes of programmes and indicators, and identifiers of facilities, are called. */
export interface Names {
  codes: ReadonlyMap<string, string>;
  facilities: ReadonlyMap<string, string>;
}

interface SourceLook {
  label: string;
  background: string;
  text: string;
}

/** The systems that events come from; the badge of an unknown one wears the colours of the health record. */
export const EVENT_LOG_SOURCES: Readonly<Record<string, SourceLook>> = {
  ehr: { label: 'EHR', background: '#DBEAFE', text: '#1E40AF' },
  lis: { label: 'LIS', background: '#FFEDD5', text: '#9A3412' },
  pharmacy: { label: 'Pharmacy', background: '#EDE9FE', text: '#5B21B6' },
  gp_mobile: { label: 'GP Mobile', background: '#DCFCE7', text: '#166534' },
};

export const sourceLook = (source: string): SourceLook =>
  EVENT_LOG_SOURCES[source] ?? { ...EVENT_LOG_SOURCES.ehr!, label: source };

/** One for all screens, and none that of a severity, which stands in the same row. */
export const EVENT_LOG_PROGRAMME_COLOURS: Readonly<Record<string, string>> = {
  DENGUE: 'violet',
  COMMUNICABLE: 'lime',
  TB: 'grape',
  NCD: 'blue',
  MCH: 'pink',
  IMMUNIZATION: 'teal',
  REFERRALS: 'indigo',
  SCREENING: 'dark',
  PHARMACY: 'cyan',
};
export const programmeColour = (code: string): string =>
  Object.hasOwn(EVENT_LOG_PROGRAMME_COLOURS, code)
    ? `var(--mantine-color-${EVENT_LOG_PROGRAMME_COLOURS[code]}-5)`
    : '#64748B';

export const formatEventDate = (value: string): string => formatDay(value);

const MINUTE = 60_000;

/** "5m ago", "3h ago", "6d ago"; nothing for what is older, or still to come. */
export function relativeEventAge(date: string, now = timeNow().getTime()): string {
  // A date without a time counts from midnight UTC, as the platform reads it.
  const minutes = date ? Math.floor((now - Date.parse(date)) / MINUTE) : Number.NaN;
  if (!(minutes >= 0)) return '';
  if (minutes < 60) return `${minutes}m ago`;
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return `${hours}h ago`;
  const days = Math.floor(hours / 24);
  return days < 7 ? `${days}d ago` : '';
}

export const programmeName = ({ programCode }: SurveillanceEvent, { codes }: Names): string =>
  codes.get(programCode) ?? programCode;

/** What a code is called on the screen; one that no list names reads as words, not as a code. */
export const nameOfCode = (code: string, { codes }: Pick<Names, 'codes'>): string =>
  codes.get(code) ?? inWords(code);

/** Where it happened; a table has room for the beginning of an identifier only. */
export const facilityName = (
  { facilityName: name, facilityId }: SurveillanceEvent,
  { facilities }: Names,
): string => name || (facilities.get(facilityId) ?? facilityId);

export function shortFacilityName(event: SurveillanceEvent, names: Names): string {
  const name = facilityName(event, names);
  return name === event.facilityId && name ? `${name.slice(0, 8)}…` : name || '—';
}

/** What the health records copy in the background is none of the country's events. */
const isCopy = ({ dedupKey }: SurveillanceEvent) => dedupKey.startsWith('backend-sync:');

export const exportedEvents = (
  events: readonly SurveillanceEvent[],
  hideZero: boolean,
): SurveillanceEvent[] => events.filter(event => !isCopy(event) && !(hideZero && event.countValue === 0));

const LAYOUT: CsvLayout = { newline: '\n', mark: true, ended: false, quoted: true };

export const eventLogCsv = (events: readonly SurveillanceEvent[], names: Names): string =>
  toCsv<SurveillanceEvent>(
    events,
    [
      { title: 'Event Date', value: event => event.eventDate },
      { title: 'Source', value: event => sourceLook(event.sourceType).label },
      { title: 'Programme', value: event => programmeName(event, names) },
      { title: 'Indicator', value: event => event.indicatorCode },
      { title: 'Facility', value: event => facilityName(event, names) },
      { title: 'Region', value: event => event.regionCode },
      { title: 'District', value: event => event.districtCode },
      { title: 'Count', value: event => event.countValue ?? 0 },
      { title: 'Severity', value: event => (event.severityFlag ? 'Severe' : '') },
      { title: 'Notes', value: event => event.notes },
      { title: 'Dedup Key', value: event => event.dedupKey },
    ],
    LAYOUT,
  );

/** Files are named by the day of world time, so that two countries' files of one moment have one name. */
export const utcDay = (now = timeNow()): string => now.toISOString().slice(0, 10);
