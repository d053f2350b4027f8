/*
 * Turns the answer of the global search into titled groups and says which section opens for a
 * found entry. `searchGroups` reads the answer, `entryTitle` and `entryDetail` word each entry,
 * and `placeOfEntry` gives a section with its options. They are pure functions that keep no state.
 */
import type { SectionId } from '#areas/surveillance/shared/sections';
import { asText, type Fields, firstOf, inside, isRecord, recordsIn } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { inWords } from '#core/kit/words';

export interface SearchGroup {
  key: string;
  title: string;
  entries: readonly Fields[];
}

/**
 * A key that is missing here is shown as it stands.
 */
const TITLES: Readonly<Record<string, string>> = {
  patients: 'Patients',
  facilities: 'Facilities',
  reports: 'Reports',
  alerts: 'Alerts',
  programmes: 'Programmes',
};

/** The groups of an answer that have entries, in the server's order. */
export function searchGroups(answer: unknown): SearchGroup[] {
  const root = inside(answer);
  // The groups may lie under `data` or at the top level; both forms are read.
  const groups = isRecord(root.data) ? root.data : root;
  return Object.entries(groups).flatMap(([key, value]) => {
    const entries = recordsIn(value);
    // Keys without records, such as a count beside the groups, drop out here.
    return entries.length > 0 ? [{ key, title: TITLES[key] ?? key, entries }] : [];
  });
}

/**
 * An entry without a name shows the first eight characters of its id: `123456789` becomes
 * `12345678`.
 */
export const entryTitle = (entry: Fields): string =>
  asText(
    firstOf(
      entry.name,
      entry.fullName,
      entry.title,
      entry.facilityName,
      entry.patientName,
      entry.reportName,
      entry.programName,
    ),
  ) || asText(entry.id).slice(0, 8);

/** What tells it from others of the same name, too. */
export const entryDetail = (entry: Fields): string =>
  [
    inWords(firstOf(entry.type, entry.status, entry.facilityType, entry.location)),
    asText(entry.mrn),
    asText(entry.description),
    formatDay(asText(entry.observedDate), 'short', ''),
  ]
    .filter(Boolean)
    .join(' · ');

/** Where a found entry is shown; nowhere for groups that have no page. */
export function placeOfEntry(key: string, entry: Fields): [SectionId, Fields?] | undefined {
  if (key === 'patients') return ['patient-details', { patient: entry }];
  if (key === 'facilities') return ['facilities'];
  if (key === 'reports') return ['report-center'];
  // Alerts open filtered by the entry's title.
  if (key === 'alerts') return ['alerts', { search: entryTitle(entry) }];
  // Without a code, the section opens with nothing selected.
  if (key === 'programmes')
    return entry.code ? ['programmes', { selected: asText(entry.code) }] : ['programmes'];
  return undefined;
}
