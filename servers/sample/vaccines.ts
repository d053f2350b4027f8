/*
 * Parses a text table of doses into schedule templates and derives from it what children were
 * given and what they still have to get. Each young child is crossed with the enabled templates
 * once per sample, and the result is kept, so that immunization records and plan rows tell the
 * same story. A completed plan row points to its record through an id that both sides compute
 * alike. Open vials don't use the children; they are matched to pharmacy stock by a drug code
 * built in the same way as in the schedule.
 */
import { type Sample, sampleId } from '../kit/sample';
import { harbour } from './facilities';
import { type Patient, yearsOf } from './patients';
import { type StockBatch, sampleCode } from './pharmacyStock';

/** One dose of the schedule, as every facility begins with it. */
export interface ScheduleTemplate {
  _id: string;
  vaccineName: string;
  doseNumber: string;
  seriesName: string;
  vaccineCode: string;
  source: 'who' | 'hospital' | 'legacy';
  ageInDays: number;
  /**
   * Counted from birth, not from the due day; absent when the table has no last day.
   */
  ageRangeMaxDays?: number | null;
  route: string;
  site: string;
  /**
   * The position of the line in DOSES. It is also part of the ids of records and plan rows, so
   * inserting a line in the middle changes the ids for every later dose.
   */
  sortOrder: number;
  isEnabled: boolean;
  isMandatory: boolean;
  isActive: boolean;
  /** Of one that a hospital added for itself. */
  facilityId?: string;
  /**
   * Present only for vaccines listed in PRODUCTS.
   */
  stockDrugCode?: string | null;
  dosesPerUnit?: number;
  defaultOpenVialHours?: number;
  notes?: string;
}

/** A dose of a child's plan. Whether it is due or late follows from its day. */
export interface PlanRow {
  _id: string;
  patientId: string;
  facilityId: string;
  vaccineName: string;
  doseNumber: string;
  seriesName?: string;
  route?: string;
  site?: string;
  scheduleTemplateId?: string;
  /** Midnight UTC of a day of the calendar. */
  dueDate: string;
  originalDueDate: string;
  windowEndsAt?: string;
  status: 'scheduled' | 'deferred' | 'complete';
  immunizationRecordId?: string;
  [more: string]: unknown;
}

const DAY = 86_400_000;
/**
 * This and the next constant count hours, whereas DAY counts milliseconds.
 */
const SIX_HOURS = 6;
const FOUR_WEEKS = 28 * 24;

/** Doses in one vial, and for how many hours an open one is good. */
const PRODUCTS: Record<string, [strength: string, form: string, doses: number, openHours?: number]> = {
  BCG: ['20 doses', 'injection', 20, SIX_HOURS],
  'Hepatitis B': ['0.5 mL', 'injection', 1],
  'Oral polio': ['20 doses', 'oral drops', 20, FOUR_WEEKS],
  Pentavalent: ['10 doses', 'injection', 10, FOUR_WEEKS],
  Pneumococcal: ['0.5 mL', 'injection', 1],
  Rotavirus: ['1.5 mL', 'oral solution', 1],
  'Inactivated polio': ['10 doses', 'injection', 10, FOUR_WEEKS],
  'Measles-rubella': ['10 doses', 'injection', 10, SIX_HOURS],
  'Typhoid conjugate': ['5 doses', 'injection', 5, FOUR_WEEKS],
  DTP: ['10 doses', 'injection', 10, FOUR_WEEKS],
};

/** Age in days, vaccine, dose, code, route, site, last day | mandatory (M), optional (O) or off (-) | from where. */
const DOSES = `
0|BCG|single dose|BCG|Intradermal|Left upper arm|365|M|who
0|Hepatitis B|birth dose|HEPB|Intramuscular|Right thigh|14|M|who
0|Oral polio|birth dose|OPV|By mouth||14|O|who
42|Pentavalent|1st dose|PENTA|Intramuscular|Left thigh||M|who
42|Oral polio|1st dose|OPV|By mouth|||M|who
42|Pneumococcal|1st dose|PCV|Intramuscular|Right thigh||M|who
42|Rotavirus|1st dose|ROTA|By mouth||730|O|who
70|Pentavalent|2nd dose|PENTA|Intramuscular|Left thigh||M|who
70|Oral polio|2nd dose|OPV|By mouth|||M|who
70|Pneumococcal|2nd dose|PCV|Intramuscular|Right thigh||M|who
70|Rotavirus|2nd dose|ROTA|By mouth||730|O|who
98|Pentavalent|3rd dose|PENTA|Intramuscular|Left thigh||M|who
98|Oral polio|3rd dose|OPV|By mouth|||M|who
98|Pneumococcal|3rd dose|PCV|Intramuscular|Right thigh||M|who
98|Inactivated polio|1st dose|IPV|Intramuscular|Left thigh||M|who
270|Measles-rubella|1st dose|MR|Subcutaneous|Left upper arm||M|who
270|Inactivated polio|2nd dose|IPV|Intramuscular|Left thigh||O|who
270|Typhoid conjugate|single dose|TCV|Intramuscular|Right thigh||O|hospital
365|Japanese encephalitis|single dose|JE|Subcutaneous|Left upper arm||-|who
546|Measles-rubella|2nd dose|MR|Subcutaneous|Left upper arm||M|who
546|DTP|1st booster|DTP|Intramuscular|Left upper arm||M|who
1826|DTP|2nd booster|DTP|Intramuscular|Left upper arm|2555|O|who
42|Triple vaccine|single dose|DTP|Intramuscular|Thigh||-|legacy
42|Polio|single dose|OPV|By mouth|||-|legacy
270|Measles|single dose|MEA|Subcutaneous|Upper arm||-|legacy
`;

export const vaccineSchedule = (): ScheduleTemplate[] =>
  DOSES.trim()
    .split('\n')
    .map((line, sortOrder) => {
      // Empty cells arrive as empty strings, which is why vaccines given by mouth end up with an
      // empty site. The defaults only serve lines with too few cells.
      const [
        age,
        vaccineName = '',
        doseNumber = '',
        vaccineCode = '',
        route = '',
        site = '',
        last,
        on,
        source,
      ] = line.split('|');
      // A vaccine without a product, such as Japanese encephalitis, yields undefined for all four
      // values, and the stock fields are then left out below.
      const [strength, form, dosesPerUnit, defaultOpenVialHours] = PRODUCTS[vaccineName] ?? [];
      // The id is made of vaccine and dose, so that pair must be unique in the table. An empty
      // last day is skipped before conversion, as Number('') would turn it into a limit of 0 days.
      return {
        _id: sampleId('schedule dose', `${vaccineName} ${doseNumber}`),
        vaccineName,
        doseNumber,
        seriesName: vaccineName,
        vaccineCode,
        route,
        site,
        sortOrder,
        source: source as ScheduleTemplate['source'],
        ageInDays: Number(age),
        ...(last && { ageRangeMaxDays: Number(last) }),
        isEnabled: on !== '-',
        isMandatory: on === 'M',
        isActive: true,
        ...(source === 'hospital' && { facilityId: harbour._id }),
        ...(strength && {
          stockDrugCode: sampleCode(`${vaccineName} vaccine`, strength, form),
          dosesPerUnit,
          defaultOpenVialHours,
        }),
      };
    });

const utcDay = (moment: number) => `${new Date(moment).toISOString().slice(0, 10)}T00:00:00.000Z`;
/**
 * Takes the first run of digits: "2nd dose" gives 2, while "birth dose", null and undefined give
 * undefined.
 */
export const numberIn = (dose: unknown): number | undefined => {
  const found = /\d+/.exec(String(dose ?? ''));
  return found ? Number(found[0]) : undefined;
};

interface ChildDose {
  child: Patient;
  template: ScheduleTemplate;
  due: number;
  /**
   * Absent while the dose has not been given.
   */
  givenAt?: number;
}

/**
 * Keeps the drawn doses for as long as the sample itself lives. Callers share the one array, so
 * they must not change it.
 */
const counted = new WeakMap<Sample, ChildDose[]>();

/** Most families come within days, some weeks late, and a few have not been seen for months. */
function childDoses(sample: Sample): ChildDose[] {
  const known = counted.get(sample);
  if (known) return known;
  const dice = sample.dice('immunizations');
  const now = Date.parse(sample.time(0, 8));
  const templates = vaccineSchedule().filter(({ isEnabled }) => isEnabled);
  const doses = sample
    .rows<Patient>('ehr/patients')
    .filter(patient => yearsOf(patient) < 8)
    .flatMap(child => {
      const born = Date.parse(child.dateOfBirth);
      // The earliest moment for any dose is an hour after birth. If only the date is known, the
      // hour is counted from local midnight.
      const arrived =
        Date.parse(String(child.bornAt ?? `${child.dateOfBirth.slice(0, 10)}T00:00:00`)) + DAY / 24;
      // Nothing is given after death. A death without a readable date makes the end 0, so that
      // such a child has no given doses.
      const end = Math.min(now, child.isDeceased ? Date.parse(String(child.deceasedDate ?? '')) || 0 : now);
      const isNew = now - born < 45 * DAY;
      // A family that stayed away misses the last stretch before the end: with 60 days away, doses
      // that would have fallen within those 60 days stay open. For babies younger than 45 days the
      // gap is kept to a few days.
      const away = dice.chance(isNew ? 0.2 : 0.3) ? dice.int(3, isNew ? 6 : 75) * DAY : 0;
      // Holds one delay per age for this child. If the dice give 5 at 42 days, all four enabled
      // doses of that age come 5.4 days late. Birth doses have a fixed delay of 0.3 days, about
      // seven hours.
      const delays = new Map<number, number>();
      return templates.map((template): ChildDose => {
        const { ageInDays } = template;
        // What is due together is given together.
        const delay = delays.get(ageInDays) ?? (ageInDays === 0 ? 0.3 : dice.int(0, 9) + 0.4);
        delays.set(ageInDays, delay);
        const due = born + ageInDays * DAY;
        // Without the lower limit, a birth dose could be dated before the birth of a child born
        // late in the day.
        const givenAt = Math.max(due + delay * DAY, arrived);
        return { child, template, due, ...(givenAt < end - away && { givenAt }) };
      });
    });
  counted.set(sample, doses);
  return doses;
}

/**
 * Used for the record and for the plan row that refers to it; the link holds only while both call
 * this.
 */
const recordId = ({ child, template }: ChildDose) =>
  sampleId('immunization', `${child._id} ${template.sortOrder}`);
const NURSES = ['Rose Kila', 'Helen Sios', 'Anna Wari'];

/** Everything that children have been given, in the plan or beside it. */
export function immunizations(sample: Sample): object[] {
  const doses = childDoses(sample);
  const given = doses.flatMap(dose => {
    const { child, template, givenAt } = dose;
    if (givenAt === undefined) return [];
    const _id = recordId(dose);
    // Variation comes from the id instead of dice, so a record keeps its nurse and reaction
    // however many others there are. An id starting with 0021 gives 33, which means the first
    // nurse and a reaction. As 33 is a multiple of 3, whoever reports a mild reaction is also the
    // one who gave the dose.
    const chance = Number.parseInt(_id.slice(0, 4), 16);
    const administeredDate = new Date(givenAt).toISOString();
    // The map is filled further down while the module loads, so it is complete only for calls made
    // after that.
    const series = vaccineSeries.get(template.vaccineName);
    // Doses without a number keep their text, and a series total appears only above 1. The lot
    // number changes every 90 days: day 19800 since 1970 gives 1000 + 220, so Pentavalent gets
    // PE1220.
    return {
      _id,
      id: _id,
      patientId: child._id,
      facilityId: child.facilityId,
      vaccineName: template.vaccineName,
      vaccineCode: template.vaccineCode,
      doseNumber: numberIn(template.doseNumber) ?? template.doseNumber,
      ...(series && series > 1 && { seriesTotal: series }),
      scheduleTemplateId: template._id,
      status: 'completed',
      fhirStatus: 'completed',
      administeredDate,
      administeredBy: { name: NURSES[chance % 3], role: 'nurse' },
      lotNumber: `${template.vaccineCode.slice(0, 2)}${1000 + (Math.floor(givenAt / DAY / 90) % 9000)}`,
      manufacturer: 'Serum Institute',
      route: template.route,
      site: template.site,
      hasAdverseReaction: chance % 33 === 0,
      ...(chance % 33 === 0 && {
        reactionSeverity: 'mild',
        adverseReactions: 'Fever of 38.2 °C on the next day',
        reportedByName: NURSES[0],
      }),
      createdAt: administeredDate,
    };
  });
  // The same moment that childDoses used, so both agree on which doses are still open.
  const now = Date.parse(sample.time(0, 8));
  // Looks for a living child of this facility whose second Pentavalent dose is open and overdue or
  // due within 12 days. If there is none, the extra record is left out.
  const reacted = childBesideThePlan(doses, now);
  if (!reacted) return given;
  const [_id, at] = [sampleId('immunization', 'elsewhere'), new Date(now - 40 * DAY).toISOString()];
  // It carries no scheduleTemplateId and no plan row refers to it, so the child's second dose
  // remains scheduled despite this one.
  const elsewhere = {
    _id,
    id: _id,
    patientId: reacted.child._id,
    facilityId: reacted.child.facilityId,
    vaccineName: 'Pentavalent vaccine',
    vaccineCode: 'PENTA',
    doseNumber: 'Catch-up dose',
    status: 'completed',
    fhirStatus: 'completed',
    administeredDate: at,
    createdAt: at,
    administeredBy: { name: 'Waigani Family Clinic', role: '' },
    lotNumber: 'PN5521',
    reactionSeverity: 'severe',
    hasAdverseReaction: true,
    adverseReactions: 'Seizure within 6 hours of the dose',
    reportedByName: NURSES[1],
  };
  return [...given, elsewhere];
}

const vaccineSeries = new Map<string, number>();
for (const line of DOSES.trim().split('\n')) {
  const [, name = '', dose] = line.split('|');
  // Birth and single doses have no number and don't count: Oral polio has four lines but a series
  // of 3. Boosters do count, which gives DTP 2.
  if (numberIn(dose)) vaccineSeries.set(name, (vaccineSeries.get(name) ?? 0) + 1);
}

/** Somebody who still needs the vaccine to which they reacted at another clinic. */
const childBesideThePlan = (doses: readonly ChildDose[], now: number) =>
  doses.find(
    ({ child, template, givenAt, due }) =>
      template.vaccineName === 'Pentavalent' &&
      numberIn(template.doseNumber) === 2 &&
      givenAt === undefined &&
      due < now + 12 * DAY &&
      child.facilityId === harbour._id &&
      !child.isDeceased,
  );

/** Those born here before there were plans have none. */
const hasPlan = (child: Patient) =>
  yearsOf(child) < 6 && (yearsOf(child) < 0.5 || Number.parseInt(child._id.slice(0, 2), 16) % 4 !== 0);

/**
 * Children under half a year all have a plan; from there up to six, those whose first two id
 * characters form a hexadecimal multiple of 4 have none, so 08 has no plan and 09 has one.
 * Children from six to eight can have records but no plan rows.
 */
export function vaccinePlans(sample: Sample): PlanRow[] {
  return childDoses(sample)
    .filter(({ child }) => hasPlan(child))
    .map(dose => {
      const { child, template, due, givenAt } = dose;
      // Built from the same key as the record but under another kind, which keeps the two ids
      // apart.
      const _id = sampleId('planned dose', `${child._id} ${template.sortOrder}`);
      const last = template.ageRangeMaxDays;
      // Both due days are equal because nothing here has been deferred. The window is counted from
      // birth: BCG ends 365 days after it, whatever its due day.
      return {
        _id,
        id: _id,
        patientId: child._id,
        facilityId: child.facilityId,
        vaccineName: template.vaccineName,
        doseNumber: template.doseNumber,
        seriesName: template.seriesName,
        route: template.route,
        site: template.site,
        scheduleTemplateId: template._id,
        ageInDays: template.ageInDays,
        sortOrder: template.sortOrder,
        dueDate: utcDay(due),
        originalDueDate: utcDay(due),
        ...(last && { windowEndsAt: utcDay(Date.parse(child.dateOfBirth) + last * DAY) }),
        ...(givenAt === undefined
          ? { status: 'scheduled' as const }
          : { status: 'complete' as const, immunizationRecordId: recordId(dose) }),
      };
    });
}

/** Two vials that others have opened: one has a few doses left, of the other one dose. */
export function openVials(sample: Sample): object[] {
  const stock = sample.rows<StockBatch>('ehr/pharmacy-stock');
  const today = sample.day();
  return [
    { name: 'Pentavalent', dosesLeft: 3 },
    { name: 'Oral polio', dosesLeft: 6 },
    { name: 'Inactivated polio', dosesLeft: 1 },
  ].flatMap(({ name, dosesLeft }) => {
    // The name must be a key of PRODUCTS, since a missing entry can't be destructured.
    const [strength, form, dosesPerUnit, hours = 6] = PRODUCTS[name]!;
    const drugCode = sampleCode(`${name} vaccine`, strength, form);
    // The usable batch that expires first is taken; one that expires today no longer qualifies.
    // Filtering makes a new array, so sorting leaves the stock rows in their order.
    const batch = stock
      .filter(each => each.drugCode === drugCode && each.quantity > 0 && each.expiryDate.slice(0, 10) > today)
      .sort((a, b) => a.expiryDate.localeCompare(b.expiryDate))[0];
    // A vial has to belong to a batch, so without usable stock it is left out.
    if (!batch) return [];
    const _id = sampleId('open vial', name);
    const openedAt = sample.time(-2, 9);
    // Counted from the opening, not from now: 672 hours are 28 days, of which about two have
    // already gone.
    const usableUntil = new Date(Date.parse(openedAt) + hours * 3_600_000).toISOString();
    return {
      _id,
      id: _id,
      facilityId: batch.facilityId,
      drugCode,
      batchId: batch._id,
      openedAt,
      usableUntil,
      batchNumber: batch.batchNumber,
      dosesLeft,
      dosesPerUnit,
    };
  });
}
