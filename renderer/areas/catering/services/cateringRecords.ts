/*
 * Turns the server's loosely shaped catering answers into records with fixed fields, from the
 * sign-in data and ward meals to the kitchen's board, menu, stock, requisitions and report
 * schedules. Small readers for a row or a nested part are built from shared field readers and then
 * put together into the `read…` functions, one for each kind of answer. Most types are inferred
 * from these readers, so changing a reader changes the type that its callers see. Nothing is
 * shared between calls except `NO_DELIVERY`, which is made once as the module loads. Diets,
 * allergens, fasts and trolley times read here are what the meal rules go by, so a fallback chosen
 * here can decide what a patient is served.
 */
import { asNumber, asText, type Fields, inside, isRecord } from '#core/kit/answers';
import {
  code,
  figure,
  flag,
  many,
  number,
  part,
  person,
  type RecordBy,
  recordReader,
  reference,
  text,
} from '#core/kit/records';
import { CATERING_MEALS } from './cateringWords';

/**
 * A list of words, however it was sent: an array of texts, an array of records, or one text with
 * commas. Anything else gives an empty list.
 */
const textsIn = (value: unknown): string[] => {
  // Only a bare text is split, so "milk, egg" becomes two entries while the array entry "milk,
  // egg" stays one. Free text sent as a single string is cut at its commas too.
  const list = Array.isArray(value) ? value : typeof value === 'string' ? value.split(',') : [];
  // Of a record the name counts, and `allergen` only where the name is null or absent: an empty
  // name does not fall through, and the entry is dropped. Trimming comes before the filter, so
  // "milk, ,egg" gives two entries and no blank one. Duplicates stay, in the order they came.
  return list
    .map(each => (isRecord(each) ? asText(each.name ?? each.allergen) : asText(each)).trim())
    .filter(Boolean);
};
/**
 * The first name with a value that is neither undefined nor null wins, even if that value is an
 * empty list: later names are not tried in order to fill it, nor are two lists joined.
 */
const texts =
  (...names: string[]) =>
  (record: Fields) =>
    textsIn(names.map(name => record[name]).find(value => value !== undefined && value !== null));
/** True unless the server says otherwise. */
const unlessNot = (name: string) => (record: Fields) => record[name] !== false;

/** How many patients, how many trays, and which. */
export const readTotals = (record: Fields) => ({
  patients: asNumber(record.patients),
  meals: figure('meals', 'trays')(record),
  normal: figure('normal')(record),
  soft: figure('soft')(record),
  special: figure('special')(record),
  fasting: figure('fasting')(record),
  specialByType: Object.fromEntries(
    Object.entries(inside(record.specialByType)).map(([name, count]) => [name, asNumber(count) ?? 0]),
  ),
});
/**
 * `countWardMeals` builds the same shape on the device, so a field added to the reader has to be
 * added there as well. Babies on milk are in `patients` but not in `meals`; `onMilk` finds them by
 * subtraction: 20 patients, 15 meals and 3 fasting leave 2. Where `patients` was not sent, that
 * result is 0, not unknown.
 */
export type MealTotals = ReturnType<typeof readTotals>;
/**
 * For tables of fields, where a reader is wanted that finds the nested record itself; elsewhere
 * `readTotals` is called on it directly.
 */
const totals = (name: string) => (record: Fields) => readTotals(inside(record[name]));

/** When a meal is served, and until when wards may change it. */
export interface MealTime {
  /**
   * The key by which meals, checks and orders are matched, compared as it stands.
   */
  meal: string;
  /**
   * An hour of the facility's day, not a moment: `mealsFasted` joins it with a date and a zone
   * before it compares anything.
   */
  serveAt: string;
  cutoffAt: string;
}

/** As a list, or by meal. */
function readMealTimes(value: unknown): MealTime[] {
  // Keyed by meal, a bare value is taken as the serving time: { lunch: "12:30" } becomes a row
  // with meal "lunch", serveAt "12:30" and no cutoff. A record is spread after the key, so a
  // `meal` of its own would replace the key. In a list, entries that are not records are dropped.
  const rows = Array.isArray(value)
    ? value.filter(isRecord)
    : Object.entries(inside(value)).map(([meal, times]) => ({
        meal,
        ...(isRecord(times) ? times : { serveAt: times }),
      }));
  // Both shapes end in the same field readers, so the other names "key", "time" and "cutoff" work
  // for either.
  return rows.map(row => ({
    meal: code('meal', 'key')(row),
    serveAt: text('serveAt', 'time')(row),
    cutoffAt: text('cutoffAt', 'cutoff')(row),
  }));
}

const watchedAllergen = (record: Fields) => ({ name: text('name')(record), words: textsIn(record.words) });

/**
 * A shallow copy lacking the named keys; the record passed in is not changed.
 */
const without = (record: Fields, names: readonly string[]): Fields =>
  Object.fromEntries(Object.entries(record).filter(([name]) => !names.includes(name)));

/**
 * Splits the addresses into those this app knows and the rest, so that unknown entries are not
 * lost on reading. A key that gets its own field here must also be added to the names left out of
 * `others`, or it would appear twice.
 */
function readEmails(value: unknown) {
  const emails = inside(value);
  return {
    accounts: asText(emails.accounts),
    nurseManagers: textsIn(emails.nurseManagers),
    /** Others that a server keeps stay as they are. */
    others: without(emails, ['accounts', 'nurseManagers']),
  };
}

/**
 * Reads all settings in one go and fills in what later code can't do without. Called with nothing
 * at all it has to give a complete object, because callers reach into `emails` and `printing`
 * without asking whether they exist.
 */
export function readSettings(value: unknown) {
  const settings = inside(value);
  const printing = inside(settings.printing);
  // An empty zone becomes undefined rather than an empty text, so it counts as not given wherever
  // a zone is optional, as in `mealsFasted`. Under `printing` the same rule holds as for the
  // emails: known keys get fields, the others are kept together.
  return {
    liveAt: text('liveAt')(settings),
    timeZone: text('timeZone', 'timezone')(settings) || undefined,
    currency: text('currency')(settings) || 'K',
    mealTimes: readMealTimes(settings.mealTimes),
    specialDiets: textsIn(settings.specialDiets),
    allergens: many(watchedAllergen, 'allergens')(settings),
    excludedWardIds: textsIn(settings.excludedWardIds),
    wardOrder: textsIn(settings.wardOrder),
    emails: readEmails(settings.emails),
    printing: {
      header: asText(printing.header),
      signatures: textsIn(printing.signatures),
      others: without(printing, ['header', 'signatures']),
    },
    cycleWeeks: number('cycleWeeks')(settings),
    cycleAutoFill: flag('cycleAutoFill')(settings),
    cycleAutoPublish: flag('cycleAutoPublish')(settings),
  };
}
export type CateringSettings = ReturnType<typeof readSettings>;

/**
 * A ward counts as served when the field is absent, null or anything other than false, so an older
 * or shorter answer does not make wards vanish from the rounds.
 */
const ward = recordReader('ward', { name: text('name', 'wardName'), served: unlessNot('served') });

/** What the server says of the kitchen and of the person as they sign in. */
export const readBootstrap = (record: Fields) => ({
  user: {
    isSupervisor: flag('isSupervisor')(inside(record.user)),
    name: person('name', 'displayName')(inside(record.user)),
  },
  settings: readSettings(record.settings),
  steps: many((step: Fields) => ({ key: text('key')(step), done: flag('done')(step) }), 'steps')(record),
  wards: many(ward, 'wards')(record),
});
export type CateringBootstrap = ReturnType<typeof readBootstrap>;

/**
 * `eatenAt` and `mealsToCome` read `dispatchedAt` and `receivedAt` from this: an empty time means
 * that it has not happened yet, and any other must be one that `Date.parse` understands, or NaN
 * runs through their comparisons. It must also work on an empty record, since `NO_DELIVERY` is
 * made that way.
 */
const delivery = (record: Fields) => ({
  preparedAt: text('preparedAt')(record),
  preparedByName: person('preparedByName', 'preparedBy')(record),
  dispatchedAt: text('dispatchedAt')(record),
  dispatchedByName: person('dispatchedByName', 'dispatchedBy')(record),
  receivedAt: text('receivedAt')(record),
  receivedByName: person('receivedByName', 'receivedBy')(record),
  receiptSource: code('receiptSource')(record),
  outcome: code('outcome')(record),
  note: text('note')(record),
});
export type Delivery = ReturnType<typeof delivery>;
/** Of a meal that nobody has sent. */
export const NO_DELIVERY = delivery({});

/** A bed that must not get what stands on the menu. */
const readAlert = (record: Fields) => ({
  patientId: reference('patientId', 'patient')(record),
  bedLabel: text('bedLabel', 'bed')(record),
  patientName: person('patientName', 'patient')(record),
  flag: code('flag')(record),
  allergens: textsIn(record.allergens),
  /** What is on record, in the words of whoever wrote it. */
  allergies: textsIn(record.allergies),
  reaction: text('reaction')(record),
  dish: text('dish')(record),
});
/**
 * Being listed is what says that the patient fasts, so there is no `fasting` field; `fastsAt` and
 * `isFastOn` need one, and a caller has to add it. For both, an empty end means that the fast goes
 * on.
 */
const fastingBed = (record: Fields) => ({
  patientId: reference('patientId', 'patient')(record),
  bedLabel: text('bedLabel', 'bed')(record),
  patientName: person('patientName', 'patient')(record),
  fastingFrom: text('fastingFrom', 'from')(record),
  fastingUntil: text('fastingUntil', 'until')(record),
  fastingUntilMode: code('fastingUntilMode')(record),
  fastingReason: text('fastingReason', 'reason')(record),
  theatreAt: text('theatreAt')(record),
  allergies: textsIn(record.allergies),
  isNew: flag('isNew')(record),
});
export type FastingBed = ReturnType<typeof fastingBed>;

/**
 * A change to a patient's meal after the ward's statement or orders, with its acknowledgement. The
 * server's `serve` is passed on as a code and not compared with the `Serve` values here, so
 * whoever shows it has to cope with an empty or unknown one.
 */
const amendment = recordReader('amendment', {
  patientId: reference('patientId', 'patient'),
  patientName: person('patientName', 'patient'),
  bedLabel: text('bedLabel'),
  wardId: reference('wardId', 'ward'),
  wardName: text('wardName', 'ward.name'),
  meal: code('meal'),
  summary: text('summary'),
  createdAt: text('createdAt', 'at'),
  createdByName: person('createdByName', 'createdBy'),
  afterCutoff: flag('afterCutoff'),
  acknowledgedAt: text('acknowledgedAt'),
  acknowledgedByName: person('acknowledgedByName', 'acknowledgedBy'),
  reply: text('reply'),
  /** What the patient gets now; nothing where they have left. */
  line: part(
    (line: Fields) => ({
      diet: code('diet')(line) || 'normal',
      specialDiet: text('specialDiet')(line),
      fasting: flag('fasting')(line),
      /** "none", "safe" … where the server says it, and what a safe meal must not hold. */
      serve: code('serve')(line),
      dateOfBirth: text('dateOfBirth')(line),
      note: text('note')(line),
      without: textsIn(line.without),
    }),
    'line',
  ),
  /** Of somebody who has left for a ward that had the meal already: where their tray has to go, and what it is. */
  follows: part(
    (tray: Fields) => ({ place: text('place')(tray), serve: code('serve')(tray), tray: text('tray')(tray) }),
    'follows',
  ),
});
export type Amendment = RecordBy<typeof amendment>;

/**
 * Without a status the statement is "missing", so an empty record still gives something to show
 * and to compare. The date is cut as text: "2031-04-05T22:00:00Z" gives "2031-04-05", with no
 * shift into the facility's zone.
 */
const statementState = (record: Fields) => ({
  status: code('status')(record) || 'missing',
  date: text('date')(record).slice(0, 10),
  signedAt: text('signedAt')(record),
  signedByName: person('signedByName', 'signedBy')(record),
});

/** A ward as the kitchen counts it for one meal. */
export const wardRow = (record: Fields) => ({
  wardId: reference('wardId', 'ward')(record),
  wardName: text('wardName', 'ward.name')(record),
  totals: readTotals(inside(record.totals)),
  statement: statementState(inside(record.statement)),
  provisional: flag('provisional')(record),
  /** Of a ward that signed after the count was approved: how many trays were approved for it. */
  approvedTrays: asNumber(record.approvedTrays),
  /** Of a ward that has not signed: how many trays whoever is there now needs. */
  neededTrays: asNumber(record.neededTrays),
  alerts: many(readAlert, 'alerts')(record),
  fastingBeds: many(fastingBed, 'fastingBeds')(record),
  notes: textsIn(record.notes),
  amendments: many(amendment, 'amendments')(record),
  pendingAmendments: figure('pendingAmendments')(record),
  delivery: delivery(inside(record.delivery)),
});
/**
 * `approvedTrays` and `neededTrays` get no fallback, unlike the counts by type in the totals: no
 * value means that the server said nothing, while 0 means no trays. Compare them with undefined or
 * null, not by truth.
 */
export type WardRow = ReturnType<typeof wardRow>;

const unsignedWard = (record: Fields) => ({
  wardName: text('wardName', 'name')(record),
  /** The count that stands in, such as "29 Dec". */
  using: text('using', 'usingDate')(record),
  meals: figure('meals')(record),
  neededTrays: asNumber(record.neededTrays),
});

/**
 * `cutoffPassed` is the server's own answer and is not worked out here from `cutoffAt`, so a clock
 * that is wrong on the device does not change it.
 */
const mealState = (record: Fields) => ({
  meal: code('meal')(record),
  serveAt: text('serveAt')(record),
  cutoffAt: text('cutoffAt')(record),
  cutoffPassed: flag('cutoffPassed')(record),
  approvedAt: text('approvedAt')(record),
  approvedByName: person('approvedByName', 'approvedBy')(record),
});

/** The beds in words, where the server tells them: what an approval rests on. None is an answer, too. */
const bedsInWords = (record: Fields) => ({
  noMealBeds: text('noMealBeds')(record),
  safeMealBeds: text('safeMealBeds')(record),
  namesBeds: 'noMealBeds' in record && 'safeMealBeds' in record,
});

/** The kitchen's day for one meal. */
/** One of yesterday for which its ward has not signed. */
const lateTrolley = (record: Fields) => ({
  date: text('date')(record).slice(0, 10),
  meal: code('meal')(record),
  wardId: reference('wardId', 'ward')(record),
  wardName: text('wardName', 'ward.name')(record),
  delivery: delivery(record),
});
/**
 * The delivery marks stand on the row itself here, not in a nested `delivery` as they do for a
 * ward or a meal slot.
 */
export type LateTrolley = ReturnType<typeof lateTrolley>;

/**
 * The board falls back to the first catering meal when none is named. `pendingAmendments` is a
 * list here but a number on each ward row. `mealCount` is 0 where the statistics are absent, so a
 * cost per tray needs a guard before dividing. `cateringRequest` is declared further down, which
 * works because it is looked up only when a board is read, after the module has loaded.
 */
export const readBoard = (record: Fields) => ({
  ...bedsInWords(record),
  date: text('date')(record).slice(0, 10),
  meal: code('meal')(record) || CATERING_MEALS[0],
  meals: many(mealState, 'meals')(record),
  wards: many(wardRow, 'wards')(record),
  totals: readTotals(inside(record.totals)),
  unsignedWards: many(unsignedWard, 'unsignedWards')(record),
  menuPublished: flag('menuPublished')(record),
  pendingAmendments: many(amendment, 'pendingAmendments')(record),
  /** How many trays were counted, for what one of them cost. */
  mealCount: asNumber(inside(record.stats).meals) ?? 0,
  /** What departments have ordered for this day. */
  requests: many(cateringRequest, 'requests')(record),
  lateTrolleys: many(lateTrolley, 'lateTrolleys')(record),
});
export type Board = ReturnType<typeof readBoard>;

/**
 * Uses the board's ward rows and bed texts, so a preview and the board read the same fields alike.
 * It carries neither date nor meal: the caller has to remember what it asked for.
 */
export const readCountPreview = (record: Fields) => ({
  totals: readTotals(inside(record.totals)),
  wards: many(wardRow, 'wards')(record),
  signedWards: figure('signedWards')(record),
  totalWards: figure('totalWards')(record),
  unsignedWards: many(unsignedWard, 'unsignedWards')(record),
  menuPublished: flag('menuPublished')(record),
  ...bedsInWords(record),
});
export type CountPreview = ReturnType<typeof readCountPreview>;

/**
 * A row of an overview of wards: `amendments` is a number here and a list in the statement's
 * detail. The status gets no "missing" as a fallback, unlike in `statementState`.
 */
export const statementRow = recordReader('statement', {
  wardId: reference('wardId', 'ward'),
  wardName: text('wardName', 'ward.name'),
  status: code('status'),
  totals: totals('totals'),
  signedByName: person('signedByName', 'signedBy'),
  signedAt: text('signedAt'),
  signedOffline: flag('signedOffline'),
  usingDate: text('usingDate'),
  amendments: figure('amendments'),
  pendingAmendments: figure('pendingAmendments'),
});
export type StatementRow = RecordBy<typeof statementRow>;

/**
 * A bed as it stands in a statement. It holds neither `dietConfirmed` nor allergy checks: given to
 * `bedMeal` as it is, its diet would count as confirmed and the answer could not be "safe" or
 * "check".
 */
const statementLine = (record: Fields) => ({
  patientId: reference('patientId', 'patient')(record),
  bedLabel: text('bedLabel', 'bed')(record),
  patientName: person('patientName', 'patient')(record),
  dateOfBirth: text('dateOfBirth', 'patient.dateOfBirth')(record),
  diet: code('diet')(record) || 'normal',
  specialDiet: text('specialDiet')(record),
  recommendedBy: text('recommendedBy')(record),
  note: text('note')(record),
  fasting: flag('fasting')(record),
  fastingFrom: text('fastingFrom')(record),
  fastingUntil: text('fastingUntil')(record),
});
export type StatementLine = ReturnType<typeof statementLine>;

/**
 * `signedBy` is the reference to the person, while `signedByName` comes from the spread
 * `statementState`.
 */
export const readStatementDetail = (record: Fields) => ({
  statement: part(
    (statement: Fields) => ({
      ...statementState(statement),
      source: code('source')(statement),
      signedBy: reference('signedBy', 'signedById')(statement),
      totals: readTotals(inside(statement.totals)),
      lines: many(statementLine, 'lines')(statement),
    }),
    'statement',
  )(record),
  amendments: many(amendment, 'amendments')(record),
});
export type StatementDetail = ReturnType<typeof readStatementDetail>;

/**
 * An empty `allergens` does not mean that the dish is free of them. `saysAllergens` wants an entry
 * on every dish of the meal: with lists of 1, 2 and 0 entries the meal is silent, and a patient
 * with a food allergy and no flag becomes "unchecked". Do not fill in or drop empty lists on the
 * way.
 */
const dish = (record: Fields) => ({
  diet: code('diet')(record) || 'normal',
  specialDiet: text('specialDiet')(record),
  dish: text('dish', 'name')(record),
  allergens: textsIn(record.allergens),
  /** What the kitchen tells the wards about it. */
  note: text('note')(record) || null,
  changedAt: text('changedAt')(record),
});
export type MealDish = ReturnType<typeof dish>;

/**
 * Keep the slots in the order of the day. `mealsToCome` takes the following entry as the next
 * meal, and by that entry's `cutoffPassed` and delivery decides whether a late trolley can still
 * come.
 */
const mealSlot = (record: Fields) => ({
  meal: code('meal')(record),
  serveAt: text('serveAt')(record),
  cutoffAt: text('cutoffAt')(record),
  cutoffPassed: flag('cutoffPassed')(record),
  delivery: delivery(inside(record.delivery)),
  dishes: many(dish, 'dishes')(record),
});
export type WardMealSlot = ReturnType<typeof mealSlot>;

/**
 * The server's comparison of one patient with one meal. In `bedMeal` the flag "clash" gives a safe
 * meal without the `allergens` listed here, "check" and "unchecked" are passed on, and any other
 * code falls through to the ordinary tray. A new code therefore needs a branch there first.
 */
const check = (record: Fields) => ({
  meal: code('meal')(record),
  flag: code('flag')(record),
  allergens: textsIn(record.allergens),
  dish: text('dish')(record),
  fasting: flag('fasting')(record),
  /** They came after the ward's trolley. */
  missed: flag('missed')(record),
});
/**
 * Where a check exists its `fasting` outweighs that of the bed's line, also when it is false. Only
 * without a check does the line decide.
 */
export type MealAllergyCheck = ReturnType<typeof check>;

/** What a patient eats, and whether they eat at all. */
const dietFields = {
  // The fallback has to be exactly "normal", because `bedMeal` looks at the age for that diet
  // alone. With an empty text on a confirmed diet, a baby of four months would get a tray instead
  // of milk.
  diet: (record: Fields) => code('diet')(record) || 'normal',
  specialDiet: text('specialDiet'),
  recommendedBy: text('recommendedBy'),
  note: text('note'),
  dietConfirmed: flag('dietConfirmed', 'confirmed'),
  fasting: flag('fasting'),
  fastingFrom: text('fastingFrom'),
  fastingUntil: text('fastingUntil'),
  fastingUntilMode: code('fastingUntilMode'),
  fastingReason: text('fastingReason'),
};
/**
 * Shares its fields with `bedLine`, so a diet that was just saved and the same diet on the ward's
 * list are read alike.
 */
export const patientDiet = recordReader('diet', dietFields);
/**
 * `isUnsent` is not among the fields read from an answer; code on the device has to set it.
 */
export type PatientDiet = RecordBy<typeof patientDiet> & {
  /** It waits on this device: the kitchen goes by the former one. */
  isUnsent?: boolean;
};

/**
 * Holds everything that `checkOf`, `mealOfLine` and `countWardMeals` need of a bed. They take the
 * first check whose meal matches, so a second one for the same meal would go unseen. While
 * `dietConfirmed` is false, `bedMeal` ignores both diet and special diet and goes by "normal" and
 * the age.
 */
const bedLine = recordReader('line', {
  patientId: reference('patientId', 'patient'),
  patientName: person('patientName', 'patient'),
  mrn: text('mrn', 'patient.mrn'),
  dateOfBirth: text('dateOfBirth', 'patient.dateOfBirth'),
  bedLabel: text('bedLabel', 'bed'),
  ...dietFields,
  allergies: texts('allergies'),
  checks: many(check, 'checks'),
  theatre: part(
    (booking: Fields) => ({
      id: reference('id', '_id')(booking),
      at: text('at', 'scheduledStart')(booking),
      /** When it was over. */
      endedAt: text('endedAt', 'actualEndTime')(booking),
    }),
    'theatre',
  ),
  theatreNeedsFasting: flag('theatreNeedsFasting'),
  /** Answers to pain only, or not at all, and does not fast. */
  isHardlyAwake: flag('isHardlyAwake'),
});
export type WardBedLine = RecordBy<typeof bedLine> & Pick<PatientDiet, 'isUnsent'>;

/**
 * Beds and meals come as two separate lists: the checks on a line are joined to the slots by the
 * meal's code, not by position. `signPreview` is the server's count for signing and is not
 * compared here with what the lines add up to.
 */
export const readWardMeals = (record: Fields) => ({
  ward: { id: reference('ward', 'wardId')(record), name: text('ward.name', 'wardName')(record) },
  date: text('date')(record).slice(0, 10),
  meals: many(mealSlot, 'meals')(record),
  lines: many(bedLine, 'lines')(record),
  lateTrolleys: many(lateTrolley, 'lateTrolleys')(record),
  statement: part(
    (statement: Fields) => ({ ...statementState(statement), source: code('source')(statement) }),
    'statement',
  )(record),
  statementCutoff: text('statementCutoff')(record),
  unconfirmed: figure('unconfirmed')(record),
  amendments: many(amendment, 'amendments')(record),
  specialDiets: textsIn(record.specialDiets),
  signPreview: readTotals(inside(record.signPreview)),
});
export type WardMealsView = ReturnType<typeof readWardMeals>;

/**
 * One dish of the week's menu, placed by day, meal and diet. The import preview reads its items
 * with this too, so a field added here shows up in both.
 */
const menuItem = recordReader('item', {
  dayIndex: figure('dayIndex'),
  meal: code('meal'),
  // A dish without a diet belongs to the normal menu.
  diet: (record: Fields) => code('diet')(record) || 'normal',
  specialDiet: text('specialDiet'),
  dish: text('dish'),
  allergens: texts('allergens'),
  costPerServe: number('costPerServe'),
  note: text('note'),
  changedAt: text('changedAt'),
});
export type MenuItem = RecordBy<typeof menuItem>;

/**
 * A gap keeps an empty diet empty, unlike a menu item, where it would turn into "normal".
 */
const gap = (record: Fields) => ({
  dayIndex: figure('dayIndex')(record),
  meal: code('meal')(record),
  diet: code('diet')(record),
});
export type MenuGap = ReturnType<typeof gap>;

/**
 * `dayCosts` always has seven entries, whether it came as a list or as a record with the keys "0"
 * to "6". A record with only "2" fills the third entry, and the others stay without a value, so an
 * unknown cost is not taken for one of 0.
 */
export const readMenu = (record: Fields) => ({
  items: many(menuItem, 'items')(record),
  week: part(
    (week: Fields) => ({
      status: code('status')(week),
      publishedAt: text('publishedAt')(week),
      publishedByName: person('publishedByName', 'publishedBy')(week),
      source: code('source')(week),
      cycleWeek: number('cycleWeek')(week),
    }),
    'week',
  )(record),
  gaps: many(gap, 'gaps')(record),
  /** By day of the week; a list or by index. */
  dayCosts: Array.from({ length: 7 }, (_, day) =>
    asNumber(Array.isArray(record.dayCosts) ? record.dayCosts[day] : inside(record.dayCosts)[String(day)]),
  ),
  currency: text('currency')(record),
});
export type MenuAnswer = ReturnType<typeof readMenu>;

/**
 * `gaps` is a number for each week here, where the menu and the previews give the gaps themselves.
 */
export const readCycle = (record: Fields) => ({
  weeks: many(
    (week: Fields) => ({
      cycleWeek: figure('cycleWeek')(week),
      usedFor: textsIn(week.usedFor),
      meals: figure('meals')(week),
      gaps: figure('gaps')(week),
    }),
    'weeks',
  )(record),
  thisWeekIs: number('thisWeekIs')(record),
  cycleWeeks: number('cycleWeeks')(record),
  cycleStart: text('cycleStart')(record),
  autoFill: flag('autoFill')(record),
  autoPublish: flag('autoPublish')(record),
});

/**
 * `problems` names the rows that could not be taken over as they were, next to the items that were
 * read, so both have to be shown before anybody accepts the import.
 */
export const readImportPreview = (record: Fields) => ({
  dishes: figure('dishes')(record),
  meals: figure('meals')(record),
  items: many(menuItem, 'items')(record),
  problems: many(
    (problem: Fields) => ({ row: figure('row', 'line')(problem), message: text('message')(problem) }),
    'problems',
  )(record),
  gaps: many(gap, 'gaps')(record),
});
export type MenuImportPreview = ReturnType<typeof readImportPreview>;

export const readPublishPreview = (record: Fields) => ({
  meals: figure('meals')(record),
  changes: many(
    (change: Fields) => ({
      dayIndex: figure('dayIndex')(change),
      meal: code('meal')(change),
      from: text('from')(change),
      to: text('to')(change),
    }),
    'changes',
  )(record),
  gaps: many(gap, 'gaps')(record),
  patientsWithAllergyMatches: figure('patientsWithAllergyMatches')(record),
});

/**
 * The board lists these requests too. `number` is read as text, so it keeps leading zeros or
 * letters, and `needs` may come as a list or as one text with commas.
 */
export const cateringRequest = recordReader(
  'request',
  {
    number: text('number'),
    department: text('department', 'departmentName'),
    occasion: text('occasion'),
    date: text('date'),
    time: text('time'),
    people: number('people'),
    location: text('location'),
    needs: texts('needs'),
    dietaryNotes: text('dietaryNotes'),
    chargeTo: text('chargeTo'),
    notes: text('notes'),
    status: code('status'),
    requestedBy: reference('requestedBy', 'requestedById'),
    requestedByName: person('requestedByName', 'requestedBy'),
    createdAt: text('createdAt'),
    decidedByName: person('decidedByName', 'decidedBy'),
    estimatedCost: number('estimatedCost'),
    reply: text('reply'),
    deliveredAt: text('deliveredAt'),
    deliveredByName: person('deliveredByName', 'deliveredBy'),
    receivedByName: person('receivedByName', 'receivedBy'),
  },
  'rows',
);
export type CateringRequest = RecordBy<typeof cateringRequest>;

const movementFields = {
  type: code('type'),
  quantity: figure('quantity'),
  date: text('date'),
  balanceAfter: number('balanceAfter'),
  reference: text('reference'),
  reason: text('reason'),
  status: code('status'),
};
export const stockMovement = recordReader('movement', movementFields);
export type CateringStockMovement = RecordBy<typeof stockMovement>;

/**
 * `low` is what the server says and is not worked out from `balance` and `reorderLevel`.
 * `lastMovement` holds just type, quantity and date, so it can't stand in for a full
 * `stockMovement`.
 */
export const stockItem = recordReader('item', {
  name: text('name'),
  unit: text('unit'),
  balance: figure('balance'),
  reorderLevel: number('reorderLevel'),
  // An item that does not say where it comes from counts as one from the stores.
  supply: (record: Fields) => code('supply')(record) || 'stores',
  low: flag('low'),
  unitCost: number('unitCost'),
  supplier: text('supplier'),
  lastMovement: part(
    (movement: Fields) => ({
      type: code('type')(movement),
      quantity: figure('quantity')(movement),
      date: text('date')(movement),
    }),
    'lastMovement',
  ),
});
export type CateringStockItem = RecordBy<typeof stockItem>;

/**
 * Adjustments that wait are listed beside the items; nothing here adds them to a balance.
 */
export const readStock = (record: Fields) => ({
  items: many(stockItem, 'items')(record),
  pendingAdjustments: many(
    recordReader('adjustment', {
      itemId: reference('itemId', 'item'),
      itemName: text('itemName', 'item.name'),
      quantity: figure('quantity'),
      reason: text('reason'),
      recordedByName: person('recordedByName', 'recordedBy'),
    }),
    'pendingAdjustments',
  )(record),
});

/**
 * "suggested" is accepted as a quantity, so a proposed order and a requisition already raised give
 * the same kind of line.
 */
const requisitionLine = (record: Fields) => ({
  itemId: reference('itemId', 'item', 'id')(record),
  name: text('name', 'item.name')(record),
  unit: text('unit')(record),
  quantity: number('quantity', 'suggested')(record),
  received: figure('received')(record),
});
export type RequisitionLine = ReturnType<typeof requisitionLine>;
/**
 * For answers that are only a list of lines, under whichever of these three names it comes; a
 * stored requisition has them under "items" alone.
 */
export const requisitionLines = many(requisitionLine, 'items', 'rows', 'data');

export const requisition = recordReader('requisition', {
  number: text('number'),
  status: code('status'),
  createdAt: text('createdAt'),
  raisedByName: person('raisedByName', 'raisedBy'),
  sentAt: text('sentAt'),
  sentTo: text('sentTo'),
  neededBy: text('neededBy'),
  note: text('note'),
  orderNumber: text('orderNumber'),
  items: many(requisitionLine, 'items'),
});
export type CateringRequisition = RecordBy<typeof requisition>;

/**
 * All figures are taken as sent: nothing here checks that opening plus received less used gives
 * closing, or that the costs add up to `total`.
 */
export const readConsumption = (record: Fields) => ({
  rows: many(
    (row: Fields) => ({
      name: text('name')(row),
      unit: text('unit')(row),
      opening: figure('opening')(row),
      received: figure('received')(row),
      used: figure('used')(row),
      closing: figure('closing')(row),
      unitCost: number('unitCost')(row),
      cost: number('cost')(row),
    }),
    'rows',
  )(record),
  total: figure('total')(record),
  currency: text('currency')(record),
});
export type DailyConsumption = ReturnType<typeof readConsumption>;

/**
 * Both day fields are read whatever the cadence is, so whoever uses a schedule has to look at
 * `cadence` to know which of them counts.
 */
export const reportSchedule = recordReader('schedule', {
  report: text('report'),
  cadence: code('cadence'),
  at: text('at'),
  recipients: texts('recipients'),
  dayOfWeek: number('dayOfWeek'),
  dayOfMonth: number('dayOfMonth'),
});
