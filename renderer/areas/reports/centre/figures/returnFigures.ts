/*
 * Turns the answers for monthly returns and registers into tiles and cards: outpatient visits,
 * tuberculosis, theatre bookings, specimens and a clinic's own month. The first four read counts
 * from a totals or summary record and lists from named places, and show their fixed cards even
 * when a list is empty. The clinic's month has no fixed shape, so its sections are walked down to
 * the records that hold numbers. Missing counts become 0, whereas a missing average leaves no
 * tile.
 */
import { asNumber, asText, type Fields, inside, isRecord } from '#core/kit/answers';
import { dayColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import { humanizeFieldKey } from '../../shared/reportRows';
import {
  boardFigures,
  type FigureCard,
  type FigureSet,
  type FigureTile,
  listAt,
  tableIfAny,
} from './figureSet';

/** The first of two parts that is there at all, even when it is empty. */
const eitherOf = (data: unknown, first: string, second: string): Fields => {
  // An empty first record is still taken, and its counts then read 0; null or undefined passes on
  // to the second.
  const fields = inside(data);
  return inside(fields[first] ?? fields[second]);
};

/**
 * Takes the record first and the pair after it, so that it can be handed straight to map. The
 * value stays a bare number, and there is no dash for a part that wasn't loaded.
 */
const counts =
  (record: Fields) =>
  ([label, field]: readonly [string, string]): FigureTile => ({ label, value: asNumber(record[field]) ?? 0 });

/**
 * The rows go on as they came, without the choice of columns and the wording that plainRows gives.
 * Places are tried in order, and an empty list ends the search just as a full one does.
 */
const list = (data: unknown, title: string, places: string): FigureCard => ({
  title,
  rows: listAt(data, places),
});

/**
 * Cards that only some services have. The card of referral sources needs no switch, as it follows
 * from whether the answer has that field.
 */
interface ClinicParts {
  diagnoses?: boolean;
  procedures?: boolean;
}

/** A month of an outpatient service. */
export function clinicVisits(data: unknown, { diagnoses, procedures }: ClinicParts = {}): FigureSet {
  const tiles: [string, string][] = [
    ['Total Visits', 'totalVisits'],
    ['Unique Patients', 'uniquePatients'],
    ['New Visits', 'newVisits'],
    ['Follow-Up', 'followUpVisits'],
  ];
  // The order of the cards is the order on the page. Cards that were switched on stay even without
  // rows, so a reader sees that nothing was counted.
  return {
    tiles: [tiles.map(counts(eitherOf(data, 'totals', 'visitSummary')))],
    cards: [
      list(data, 'By Age & Gender', 'byAgeGroup › byAgeGender'),
      list(data, 'By Gender', 'byGender'),
      ...(diagnoses ? [list(data, 'Top Diagnoses', 'topDiagnoses › byDiagnosisCategory')] : []),
      ...(procedures ? [list(data, 'Procedures', 'procedures')] : []),
      ...(isRecord(data) && data.byReferralSource !== undefined
        ? [list(data, 'By Referral Source', 'byReferralSource')]
        : []),
    ],
  };
}

/**
 * The id names the column and also the field that is read from the row.
 */
const text = (id: string, title: string): Column<Fields> => ({ id, title, value: row => asText(row[id]) });
const date = (id: string, title: string): Column<Fields> =>
  dayColumn(id, title, row => row[id], { missing: '' });

/**
 * Stands in place of the fields of the first row, so the register keeps these columns in this
 * order whatever else a row carries.
 */
const REGISTER: readonly Column<Fields>[] = [
  text('patientName', 'Patient'),
  text('veltoId', 'Velto ID'),
  text('gender', 'Gender'),
  date('dateOfBirth', 'DOB'),
  date('visitDate', 'Visit Date'),
  text('icdCode', 'ICD'),
  text('diagnosisText', 'Diagnosis'),
  text('visitType', 'Type'),
  text('setting', 'Setting'),
];

export function tuberculosisRegister(data: unknown): FigureSet {
  const tiles: [string, string][] = [
    ['TB Cases', 'totalTBCases'],
    ['Leprosy Cases', 'totalLeprosyCases'],
    ['Unique Patients', 'uniquePatients'],
  ];
  return {
    tiles: [tiles.map(counts(inside(inside(data).summary)))],
    cards: [
      list(data, 'By Type', 'byType'),
      { ...list(data, 'Patient Register', 'patients'), columns: REGISTER, empty: 'No records found' },
    ],
  };
}

/** Halves go up, also where 1.005 is a little less than it says. */
const halfUp = (value: number, factor = 1) => Math.round(value * factor) / factor;

/** Only where somebody measured it. */
const average = (label: string, value: unknown, factor?: number): FigureTile[] => {
  // Zero passes as a number; what can't be read as one gives an empty list, which callers can
  // spread without a check. The factor sets the decimals: 1 for whole numbers, 10 for one decimal,
  // so 4.25 becomes 43 / 10 = 4.3.
  const number = asNumber(value);
  return number === undefined ? [] : [{ label, value: halfUp(number, factor) }];
};

export function theatreBookings(data: unknown): FigureSet {
  const totals = eitherOf(data, 'totals', 'summary');
  const tiles: [string, string][] = [
    ['Total Bookings', 'totalBookings'],
    ['Completed', 'completed'],
    ['Cancelled', 'cancelled'],
    ['Emergencies', 'emergencies'],
  ];
  const duration = average('Avg Duration (min)', totals.avgDurationMinutes);
  // The average gets a row of its own, and without one no empty row is added.
  return {
    tiles: [tiles.map(counts(totals)), ...(duration.length > 0 ? [duration] : [])],
    cards: [
      list(data, 'By Specialty', 'bySpecialty'),
      list(data, 'By Status', 'byStatus'),
      list(data, 'By Urgency', 'byUrgency'),
      list(data, 'Top Procedures', 'topProcedures'),
    ],
  };
}

export function specimens(data: unknown): FigureSet {
  const totals = eitherOf(data, 'totals', 'summary');
  const tiles: [string, string][] = [
    ['Total Specimens', 'totalSpecimens'],
    ['Processed', 'processed'],
    ['Pending', 'pending'],
  ];
  // Here the average joins the row of the counts, so spreading an empty list is enough.
  return {
    tiles: [[...tiles.map(counts(totals)), ...average('Avg TAT (hrs)', totals.avgTurnaroundHours, 10)]],
    cards: [list(data, 'By Status', 'byStatus'), list(data, 'By Specimen Type', 'byType')],
  };
}

const SEXES: Readonly<Record<string, string>> = { M: 'male', F: 'female' };
const isNumber = (value: unknown): value is number => typeof value === 'number';

/** The lines of a section, however deep it groups them: each with its counts side by side. */
function linesOf(section: Fields, before: readonly string[] = []): Fields[] {
  // A section may wrap its lines in rows; that level is stepped over and leaves no trace in the
  // names.
  const parts = Object.entries(isRecord(section.rows) ? section.rows : section);
  return parts.flatMap(([key, value]): Fields[] => {
    const names = [...before, humanizeFieldKey(key)];
    const item = names.join(' · ');
    // A number that stands alone is a line with just a total.
    if (isNumber(value)) return [{ item, total: value }];
    if (!isRecord(value)) return [];
    // One number among the values makes this record a line, and its values that are not numbers
    // are not shown.
    const counts = Object.entries(value).filter(([, count]) => isNumber(count));
    // Without a number it is a group, and its name goes before those of its lines. For { hiv: {
    // done: { F: 4 } } } the first call finds no number under hiv, and the second gives { item:
    // 'HIV · Done', female: 4 }.
    if (counts.length === 0) return linesOf(value, names);
    return [{ item, ...Object.fromEntries(counts.map(([name, count]) => [SEXES[name] ?? name, count])) }];
  });
}

/** A clinic's return of this month, as far as it is counted. */
export function clinicMonth(data: unknown, department: string): FigureSet {
  const { report, dataQuality } = inside(data);
  // An answer without a report is shown like any other board, under the name of the department.
  if (!isRecord(report)) return boardFigures(data, department);
  // Keeps the message and the count of each gap, as these fields become the columns. Without gaps
  // the card is left out.
  const gaps = listAt({ dataQuality }, 'dataQuality').map(({ message, count }) => ({ message, count }));
  return {
    tiles: [],
    cards: [
      ...Object.entries(report).map(([name, section]) => ({
        title: humanizeFieldKey(name),
        rows: isRecord(section) ? linesOf(section) : linesOf({ [name]: section }),
      })),
      ...tableIfAny('Missing in the records', gaps),
    ],
  };
}
