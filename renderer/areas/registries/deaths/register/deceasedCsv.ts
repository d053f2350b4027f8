/*
 * Writes the register as CSV text, one line per death under a line of headings. A single table of
 * columns supplies both heading and cell, so its order is the order in the file. Each cell gives
 * plain text, with an empty one meaning unknown; quoting, dashes and the final preparation for
 * spreadsheets happen afterwards in one place.
 */
import { byHospitalClock, dateOnly, formatDay, formatTime } from '#core/kit/dates';
import { forSpreadsheets } from '#core/kit/spreadsheets';
import { withoutFormula } from '#ui/files/csv';
import type { DeceasedListRow } from '../../services/death';
import { formatCertifierName } from '../../services/deathRules';

const withDetail = (name: string, detail: string) => (detail ? `${name} (${detail})` : name);

/**
 * Only the pronouncing doctor needs the staff, to turn the certifier into a name.
 */
type Cell = (death: DeceasedListRow, staff: readonly object[]) => string;

/**
 * A birthday is read as a bare day and a death by the hospital's clock; swapping the two could
 * move a date by one day.
 */
const COLUMNS: readonly [heading: string, cell: Cell][] = [
  ['Deceased Name', ({ name }) => name],
  ['Patient ID', ({ number }) => number],
  ['Gender', ({ gender }) => gender],
  ['Date of Birth', ({ dateOfBirth }) => formatDay(dateOnly(dateOfBirth), 'numeric', '')],
  ['Age', ({ age }) => age],
  ['Address', ({ address }) => address],
  ['Nationality', ({ nationality }) => nationality],
  ['Encounter Type', ({ type }) => type],
  ['Date of Death', ({ diedAt }) => formatDay(byHospitalClock(diedAt), 'numeric', '')],
  ['Time of Death', ({ diedAt }) => formatTime(byHospitalClock(diedAt), '')],
  ['Location of Death', ({ place }) => place],
  ['Cause of Death', ({ causes }) => causes.chain.join(' → ')],
  ['Contributing Conditions', ({ causes }) => causes.contributing],
  ['Manner of Death', ({ manner }) => manner],
  [
    'Pronouncing Doctor',
    ({ certifiedBy }, staff) => (certifiedBy ? formatCertifierName(certifiedBy, staff) : ''),
  ],
  ['Morgue Bay', ({ morgueBay }) => morgueBay],
  ['Body Status', ({ isReleased }) => (isReleased ? 'Released' : 'In Morgue')],
  [
    'Next of Kin',
    ({ nextOfKin }) =>
      nextOfKin
        .map(({ name, relation, phone }) => [withDetail(name, relation), phone].filter(Boolean).join(' '))
        .join('; '),
  ],
  ['Witness', death => death.witnessName && withDetail(death.witnessName, death.witnessDesignation)],
  ['Certificate Number', ({ certificateNumber }) => certificateNumber],
];

/**
 * The formula guard has to see the text's own first character, so it runs before the outer quotes
 * are put on. Inner quotes are doubled, as CSV asks.
 */
const quoted = (text: string) => `"${withoutFormula(text).replaceAll('"', '""')}"`;

/** The register as other offices read it: a dash in every place of which nothing is known. */
export function deceasedRegisterCsv(
  deaths: readonly DeceasedListRow[],
  staff: readonly object[] = [],
): string {
  // Without deaths the result is the heading line alone.
  const lines = [
    COLUMNS.map(([heading]) => quoted(heading)),
    ...deaths.map(death =>
      COLUMNS.map(([, cell]) => {
        const text = cell(death, staff);
        // The dash is written ready quoted and does not pass through the formula guard.
        return text ? quoted(text) : '"--"';
      }),
    ),
  ];
  return forSpreadsheets(lines.map(line => line.join(',')).join('\n'));
}
