/*
 * Turns a facility's vaccine schedule into a dated plan for a child and keeps it in step with the
 * doses given. Settings are laid over templates, makePlan writes plan rows from them, and
 * shownDose works out their state for a day. giveDose checks, takes the vial, spaces later doses
 * and writes the record; voidDose takes that back. A plan row is given once it carries a record's
 * id. The record keeps vialTaken, moved and outcome, from which a removal or a repeated request is
 * answered.
 */
import { isNoKnownAllergy } from '#core/clinical/allergyState';
import { countsFrom, gapBefore, sharesVaccine } from '#core/clinical/vaccineFacts';
import { counted } from '#core/display/counts';
import { addDays, daysBetween } from '#core/kit/dates';
import { accountName } from '#servers/kit/accounts';
import { allergyAgainst } from '../ehr/pharmacy/prescribing';
import { Refusal, refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { dayThere, todayOf } from '../kit/wallClock';
import type { Patient } from '../sample/patients';
import { numberIn, type PlanRow, type ScheduleTemplate } from '../sample/vaccines';
import { noteRemoval } from './activity';
import { notify } from './notifications';
import { carersNow } from './patientNow';
import { isRecalledBatch, stockOfPharmacy } from './pharmacyShelves';
import { giveBackDose, takeDose, type VaccineSource } from './vaccineVials';

const MINUTES = 60_000;
/** Between two doses of one vaccine; later than this after its day, a child is a defaulter. */
const FOUR_WEEKS = 28;
/**
 * From 14 days before its day a dose shows as due, and a record that names no dose may close it.
 */
const SOON = 14;

/**
 * Two tables differ by one letter: this one holds the templates of the schedule, the next one the
 * dated rows of each child's plan.
 */
export const templatesOf = (call: Call) => call.table<ScheduleTemplate>('ehr:vaccine-schedule');
export const plansOf = (call: Call) => call.table<PlanRow>('ehr:vaccine-schedules');
export const recordsOf = (call: Call) => call.table('ehr:immunization');
const settingsOf = (call: Call) => call.table('ehr:vaccine-settings');

export const dayAfter = (day: string, days: number): string => addDays(day.slice(0, 10), days);
const atMidnight = (day: string) => `${day.slice(0, 10)}T00:00:00.000Z`;
/** The day on which a dose was given, where the person works; of some only the day is known, as midnight UTC. */
const dayGiven = (call: Call, at: unknown): string =>
  /^\d{4}-\d\d-\d\d($|T00:00(:00(\.0+)?)?Z$)/.test(String(at))
    ? String(at).slice(0, 10)
    : dayThere(call, String(at));

/**
 * Facility and template together make the key, so a facility has one row of settings per template
 * and cannot change another's.
 */
const settingId = (call: Call, templateId: string) => `${call.facilityId} ${templateId}`;

/** What this facility has made of a dose of the schedule. */
export function shownTemplate(call: Call, template: ScheduleTemplate & Row): ScheduleTemplate & Fields {
  // Without settings the template shows as it is. Settings win field by field, but the age changes
  // only through ageInDaysOverride, and only where that is a number; 0 is a valid override.
  const own = settingsOf(call).get(settingId(call, template._id)) ?? {};
  const shown = { ...template, ...own } as ScheduleTemplate & Fields;
  const item = shown.stockDrugCode ? stockOfPharmacy(call).first('drugCode', shown.stockDrugCode) : undefined;
  const override = (own as Fields).ageInDaysOverride;
  // The template's id is put back because the settings row, spread last, brought its own key. Plan
  // rows are matched to templates by this id.
  return {
    ...shown,
    _id: template._id,
    id: template._id,
    defaultAgeInDays: template.ageInDays,
    ageInDays: typeof override === 'number' ? override : template.ageInDays,
    stockName: item && [item.medicineName, item.strength].join(' '),
  };
}

/**
 * A template without a facility belongs to every facility; one with a facility shows only there.
 */
const isHere = (call: Call, template: ScheduleTemplate) =>
  template.isActive !== false && (!template.facilityId || template.facilityId === call.facilityId);

/**
 * Sorted after the settings are applied, so a dose whose age was overridden stands at its new
 * place. Disabled doses are still in the list; makePlan leaves them out.
 */
export const scheduleOf = (call: Call) =>
  templatesOf(call)
    .all()
    .filter(template => isHere(call, template))
    .map(template => shownTemplate(call, template))
    .sort((a, b) => a.ageInDays - b.ageInDays || a.sortOrder - b.sortOrder);

/**
 * The first change adds the settings row and later ones update it. The shared template itself is
 * never written, so other facilities keep their schedule.
 */
export function changeSetting(call: Call, templateId: string, changes: Fields) {
  const template = templatesOf(call).need(templateId);
  const _id = settingId(call, template._id);
  const table = settingsOf(call);
  if (table.get(_id)) table.update(_id, changes);
  else table.add({ _id, ...changes });
  return shownTemplate(call, template);
}

/** A dose of a plan as of today. Late, due or missed is worked out, never stored. */
export function shownDose(call: Call, row: PlanRow & Row, day = todayOf(call)): Fields {
  // Both lookups may find nothing: a dose not yet given has no record, and one prescribed beside
  // the schedule has no template. The fields that depend on them are then left out.
  const record = row.immunizationRecordId ? recordsOf(call).get(row.immunizationRecordId) : undefined;
  const template = row.scheduleTemplateId ? templatesOf(call).get(row.scheduleTemplateId) : undefined;
  const by = record?.administeredBy as { name?: string; role?: string } | undefined;
  return {
    ...row,
    id: row._id,
    status: statusOf(row, day),
    windowClosed: isClosed(row, day),
    isDefaulter: isLost(row, day),
    ...(template && {
      scheduleTemplate: { id: template._id, ageInDays: row.ageInDays, sortOrder: template.sortOrder },
    }),
    ...(record && {
      immunizationRecord: {
        id: record._id,
        reactionSeverity: record.reactionSeverity,
        site: record.site,
        adverseReactions: record.adverseReactions,
        notes: record.notes,
      },
      isLotRecalled: isRecalledBatch(call, {
        drugCode: String(record.drugCode ?? template?.stockDrugCode ?? ''),
        batchNumber: String(record.lotNumber ?? ''),
      }),
      administeredAt: record.administeredDate,
      lotNumber: record.lotNumber,
      administeredByName: by?.name,
      administeredByRole: by?.role,
    }),
  };
}

const isGiven = (row: PlanRow) => Boolean(row.immunizationRecordId);
/**
 * The last day of the window is still open; the dose closes on the day after. A dose that was
 * given never closes.
 */
const isClosed = (row: PlanRow, day: string) =>
  !isGiven(row) && row.windowEndsAt !== undefined && row.windowEndsAt.slice(0, 10) < day;
/**
 * A dose due on 1 March is lost from 30 March: 28 days before that is 2 March, which is later than
 * its day. A closed dose is no longer counted as lost.
 */
const isLost = (row: PlanRow, day: string) =>
  !isGiven(row) && !isClosed(row, day) && row.dueDate.slice(0, 10) < dayAfter(day, -FOUR_WEEKS);
export const isOpenDose = (row: PlanRow, day: string): boolean => !isGiven(row) && !isClosed(row, day);

function statusOf(row: PlanRow, day: string): string {
  // The order matters: a record outweighs any date, and a deferral holds only while its day is
  // ahead.
  if (isGiven(row)) return 'complete';
  const due = row.dueDate.slice(0, 10);
  // Once its new day has come, a deferred dose is due like any other.
  if (row.status === 'deferred' && due > day) return 'deferred';
  if (due < day) return 'overdue';
  // On 1 March a dose for 15 March is due, and one for 16 March is only scheduled.
  return due <= dayAfter(day, SOON) ? 'due' : 'scheduled';
}

/**
 * Makes names comparable: "Hep-B Vaccine" and "hepb" both become "hepb". A missing name becomes
 * the empty string.
 */
const plain = (name: unknown) =>
  String(name ?? '')
    .toLowerCase()
    .replace(/vaccine|[^a-z0-9]/g, '');

/** Which dose of a vaccine was given: as it is called, by its number, or the next whose time had come. */
function doseMeant(doses: readonly (PlanRow & Row)[], record: Row, day: string): (PlanRow & Row) | undefined {
  // The dose is sought from the surest sign to the weakest: the same label, then the number, then
  // the calendar. The doses come in sorted by due date, so each search finds the earliest that
  // fits.
  const label = plain(record.doseNumber);
  // Zero is treated as no number, so such a label can close a dose only by matching it exactly.
  const number = numberIn(record.doseNumber) || undefined;
  const open = doses.filter(row => !isGiven(row));
  const isSeries = doses.some(row => numberIn(row.doseNumber));
  // Measured from the original day, so a dose that was deferred or pushed back can still be closed
  // by one given around its first date.
  const hasCome = (row: PlanRow) => row.originalDueDate.slice(0, 10) <= dayAfter(day, SOON);
  const isInTime = (row: PlanRow) => !row.windowEndsAt || day <= row.windowEndsAt.slice(0, 10);
  const named = open.find(row => plain(row.doseNumber) === label);
  if (named) return named;
  // With no label at all, the first open dose whose time has come is taken. A closed window rules
  // it out only where the vaccine has numbered doses.
  if (!label) return open.find(row => hasCome(row) && (isInTime(row) || !isSeries));
  // A label that fits nothing and holds no number closes no dose, rather than a guessed one.
  if (!number) return undefined;
  const numbered = open.find(row => numberIn(row.doseNumber) === number);
  // A "dose 1" given at birth, while the numbered first is due at 42 days, is not taken for that
  // one: 42 lies beyond the 14 days allowed. It falls through to the open dose without a number.
  if (number > 1 || (numbered && hasCome(numbered))) return numbered;
  // Whoever counts the dose at birth calls it the first.
  return open.find(row => !numberIn(row.doseNumber) && (isInTime(row) || !isSeries)) ?? numbered;
}

/** Closes the dose of the plan that was given somewhere else: by the doctor's chart, or before there was a plan. */
export function linkToPlan(call: Call, record: Row): (PlanRow & Row) | undefined {
  // Empty names are dropped, since they would otherwise match every plan row that lacks a series
  // name or a code.
  const names = [record.vaccineName, record.vaccineCode].map(plain).filter(Boolean);
  const codeOf = (row: PlanRow) => templatesOf(call).get(row.scheduleTemplateId)?.vaccineCode;
  const doses = plansOf(call)
    .by('patientId', record.patientId)
    .filter(row => [row.vaccineName, row.seriesName, codeOf(row)].some(name => names.includes(plain(name))))
    .sort((a, b) => a.dueDate.localeCompare(b.dueDate));
  const day = dayGiven(call, record.administeredDate);
  const dose = doseMeant(doses, record, day);
  if (!dose) return undefined;
  // The moves are kept on the record, because moveBack reads them from there if the entry is
  // removed later.
  recordsOf(call).update(record._id, { moved: keepGap(call, dose, day) });
  return plansOf(call).update(dose._id, { status: 'complete', immunizationRecordId: record._id });
}

/**
 * A record without a status counts as given. The pattern catches refusals, contraindications and
 * entries made in error by a part of the word.
 */
const wasGiven = (record: Row) =>
  !record.voidedAt && !/not|refused|error|contra/.test(String(record.status ?? 'completed'));

/** Gives a child all doses of the present schedule that its plan lacks; a second time changes nothing. */
export function makePlan(call: Call, child: Patient & Row): { created: number; linked: number } {
  const born = child.dateOfBirth?.slice(0, 10);
  if (!born || Number.isNaN(Date.parse(born))) refuse(422, 'The date of birth is not known');
  const table = plansOf(call);
  // Matched by template, so doses already planned keep their dates and status when the plan is
  // made again.
  const known = new Set(table.by('patientId', child._id).map(row => row.scheduleTemplateId));
  const missing = scheduleOf(call).filter(({ isEnabled, _id }) => isEnabled && !known.has(_id));
  for (const template of missing) {
    const { vaccineName, doseNumber, seriesName, route, site, ageInDays, ageRangeMaxDays } = template;
    // Born on 1 January, a dose at 42 days is due on 12 February.
    const dueDate = atMidnight(dayAfter(born, ageInDays));
    table.add({
      patientId: child._id,
      facilityId: call.facilityId,
      scheduleTemplateId: template._id,
      vaccineName,
      doseNumber,
      seriesName,
      route,
      site,
      ageInDays,
      sortOrder: template.sortOrder,
      dueDate,
      originalDueDate: dueDate,
      status: 'scheduled',
      ...(ageRangeMaxDays && { windowEndsAt: atMidnight(dayAfter(born, ageRangeMaxDays)) }),
    });
  }
  // Records that already close a dose are left out, or they would close a second one. The rest go
  // oldest first, so the earliest record gets the first choice of doses. The last filter does the
  // linking itself and keeps the records that found a dose.
  const taken = new Set(table.by('patientId', child._id).map(row => row.immunizationRecordId));
  const linked = recordsOf(call)
    .by('patientId', child._id)
    .filter(record => !taken.has(record._id) && wasGiven(record))
    .sort((a, b) => String(a.administeredDate).localeCompare(String(b.administeredDate)))
    .filter(record => linkToPlan(call, record));
  return { created: missing.length, linked: linked.length };
}

/** A corrected date of birth moves the days of the schedule; a day that somebody has chosen stays. */
export function followBirthDate(call: Call, patientId: string, former = ''): void {
  const born = call.table<Patient>('ehr:patients').need(patientId).dateOfBirth ?? '';
  const days = daysBetween(former, born);
  if (!days) return;
  const moved = (at: string) => atMidnight(dayAfter(at, days));
  for (const row of plansOf(call).by('patientId', patientId)) {
    // Doses without a template, or prescribed for a reason of their own, do not follow from the
    // birth date and stay.
    if (!row.scheduleTemplateId || row.prescriptionReason) continue;
    const originalDueDate = moved(row.originalDueDate);
    const isTooEarly = row.status !== 'deferred' && row.dueDate < originalDueDate;
    // If the birth date moves 3 days later, a dose due on its original 12 April goes to 15 April,
    // while one set to 20 April stays there. A day now earlier than the schedule allows is raised
    // to it, unless the dose was deferred.
    plansOf(call).update(row._id, {
      originalDueDate,
      ...((row.dueDate === row.originalDueDate || isTooEarly) && { dueDate: originalDueDate }),
      ...(row.windowEndsAt && { windowEndsAt: moved(row.windowEndsAt) }),
    });
  }
}

/**
 * Stored on the record as well as answered to the client. The field "to" must be exactly the due
 * date that was written, since moveBack compares the two.
 */
interface MovedDose {
  scheduleId: string;
  from: string;
  to: string;
}

/** Later doses of the same vaccine, alone or in a combined one, keep their distance. */
function keepGap(call: Call, given: PlanRow & Row, day: string): (MovedDose & Fields)[] {
  // Holds the day of the dose before, given or planned, so that one move carries on down the
  // series. With gaps of 28 days and a dose given on 10 March, one due on 1 April goes to 7 April,
  // and the next, due on 29 April, goes to 5 May.
  let last = day;
  const series = given.seriesName || given.vaccineName;
  return plansOf(call)
    .by('patientId', given.patientId)
    .filter(row => (row.seriesName || row.vaccineName) === series || sharesVaccine(row, given))
    .filter(row => row._id !== given._id && !isGiven(row))
    .filter(row => row.originalDueDate > given.originalDueDate)
    .sort((a, b) => a.dueDate.localeCompare(b.dueDate))
    .flatMap(row => {
      const from = row.dueDate;
      const due = from.slice(0, 10);
      const earliest = dayAfter(last, gapBefore(row));
      // Doses are only ever pushed later; one that is far enough away keeps its day and becomes
      // the base for the next.
      const moves = due < earliest;
      const to = moves ? earliest : due;
      last = to;
      if (!moves) return [];
      plansOf(call).update(row._id, { dueDate: atMidnight(to) });
      const { _id: scheduleId, vaccineName, doseNumber } = row;
      return { scheduleId, vaccineName, doseNumber, from, to: atMidnight(to) };
    });
}

/** How many doses a vial holds is known of the item, also where a dose was prescribed beside the schedule. */
function productOf(
  call: Call,
  template: (ScheduleTemplate & Fields) | undefined,
  { stockBatchId }: VaccineSource,
): (ScheduleTemplate & Fields) | undefined {
  // The batch that was chosen decides: if it is another item than the template's, the schedule's
  // dose linked to that item is used. Without a match the template stays.
  const code = stockBatchId ? stockOfPharmacy(call).get(String(stockBatchId))?.drugCode : undefined;
  if (!code || template?.stockDrugCode === code) return template;
  return scheduleOf(call).find(({ stockDrugCode }) => stockDrugCode === code) ?? template;
}

/** Records one dose of a plan with its vial, or refuses before anything is written. */
export function giveDose(call: Call, planned: PlanRow & Row, item: VaccineSource): Fields {
  const { administeredDate, notes } = item;
  const time = Date.parse(String(administeredDate ?? ''));
  if (Number.isNaN(time)) refuse(400, 'When was it given?');
  // Ten minutes are allowed for a device whose clock runs ahead.
  if (time > Date.now() + 10 * MINUTES) refuse(400, 'A dose cannot be given in the future');
  const at = new Date(time).toISOString();
  // A dose already closed is found through the plan. One that did not count left the plan open, so
  // it is sought by vaccine, moment and user; without that, sending it again would take a second
  // dose from stock.
  const known = planned.immunizationRecordId
    ? recordsOf(call).get(planned.immunizationRecordId)
    : // One that came too early closes no dose of the plan.
      recordsOf(call)
        .by('patientId', planned.patientId)
        .find(
          each =>
            !each.voidedAt &&
            each.vaccineName === planned.vaccineName &&
            each.administeredDate === at &&
            each.recordedBy === call.user._id,
        );
  if (known) {
    // Sent once more after a lost answer: it is the same dose.
    if (known.administeredDate === at && known.recordedBy === call.user._id) return known.outcome as Fields;
    const by = (known.administeredBy as { name?: string } | undefined)?.name ?? 'a colleague';
    refuse(409, `This dose is recorded already: given ${dayGiven(call, known.administeredDate)} by ${by}`, {
      code: 'DOSE_RECORDED',
    });
  }
  const child = call.table<Patient>('ehr:patients').need(planned.patientId);
  // A dose given before the recorded death can still be entered afterwards.
  if (child.isDeceased && !(child.deceasedDate && at < String(child.deceasedDate)))
    refuse(422, `${child.fullName} is recorded as deceased`, { code: 'PATIENT_DECEASED' });
  // With a time of birth, ten minutes are allowed. With only a date, one day is, since the UTC day
  // may lag behind the local one: for a birth on 10 March, 9 March 22:00 UTC passes.
  const isTooEarly = child.bornAt
    ? at < new Date(Date.parse(String(child.bornAt)) - 10 * MINUTES).toISOString()
    : child.dateOfBirth && dayAfter(at, 1) < child.dateOfBirth.slice(0, 10);
  if (isTooEarly) refuse(400, 'This is before the birth');
  const template = planned.scheduleTemplateId ? templatesOf(call).get(planned.scheduleTemplateId) : undefined;
  // This is the first step that writes, so the checks above must stay before it: a refusal after
  // it would leave the stock short by a dose nobody recorded.
  const vial = takeDose(
    call,
    productOf(call, template && shownTemplate(call, template), item),
    planned,
    item,
  );
  const day = dayGiven(call, at);
  const isSame = ({ vaccineName }: Row) =>
    plain(vaccineName) === plain(planned.vaccineName) ||
    sharesVaccine({ vaccineName: String(vaccineName) }, planned);
  const before = recordsOf(call)
    .by('patientId', planned.patientId)
    .filter(record => wasGiven(record) && isSame(record))
    .filter(record => String(record.administeredDate) < at)
    .map(record => daysBetween(dayGiven(call, record.administeredDate), day));
  const least = gapBefore(planned);
  // The gap is capped at the least one, so a first dose, with nothing before it, gives no warning.
  // With 28 needed and the last dose 20 days ago it is 20, and the warning speaks of 4 weeks.
  const gap = Math.min(...before, least);
  // It was given, and is kept; but the child still needs the dose of the plan.
  const counts =
    !child.dateOfBirth ||
    daysBetween(child.dateOfBirth, day) >= countsFrom(planned, Number(planned.ageInDays) || undefined);
  const medicationName = `${planned.vaccineName.replace(/\s*vaccine$/i, '')} vaccine`;
  // It has been given: what speaks against it refuses nothing any more. What a doctor has agreed to stands in the note.
  const against = allergyAgainst(call, { patientId: planned.patientId, medicationName }, String(notes ?? ''));
  // The id is made here because the outcome contains it and is itself stored in the record, to be
  // returned unchanged if the same dose is sent again.
  const _id = crypto.randomUUID();
  const rescheduled = keepGap(call, planned, day);
  const outcome = {
    immunizationRecordId: _id,
    lotNumber: vial.lotNumber,
    stock: vial.stock,
    ...(vial.stockWarning && { stockWarning: vial.stockWarning }),
    warnings: [
      ...(against ? [`Given against an allergy. ${against.message}`] : []),
      ...(gap < least
        ? [
            `Given ${counted(gap, 'day')} after the dose before it; the gap is ${Math.floor(least / 7)} weeks.`,
          ]
        : []),
      ...(counts ? [] : ['Too early: it does not count, and the dose of the plan is still to be given.']),
    ],
    rescheduled,
  };
  recordsOf(call).add({
    _id,
    patientId: planned.patientId,
    facilityId: call.facilityId,
    vaccineName: planned.vaccineName,
    doseNumber: numberIn(planned.doseNumber) ?? planned.doseNumber,
    vaccineCode: template?.vaccineCode,
    route: planned.route,
    site: planned.site,
    lotNumber: vial.lotNumber,
    expirationDate: vial.expirationDate,
    drugCode: vial.drugCode,
    vialTaken: vial.taken,
    administeredDate: at,
    notes,
    scheduleTemplateId: planned.scheduleTemplateId,
    status: 'completed',
    fhirStatus: 'completed',
    administeredBy: { name: accountName(call.user), role: call.user.roles[0] },
    recordedBy: call.user._id,
    outcome,
    moved: rescheduled,
  });
  // Where it has waited on a device, nobody reads the answer any more.
  if (against && time < Date.now() - 10 * MINUTES)
    notify(call, call.user._id, {
      title: 'Given against an allergy',
      message: `${planned.vaccineName}, ${child.fullName}: ${against.message}`,
      patientId: planned.patientId,
      patientName: child.fullName,
      type: 'critical',
      priority: 'urgent',
    });
  // A dose that came too early leaves the plan open, and its day moves to the least gap after the
  // one given, unless it is already that late.
  const next = dayAfter(day, least);
  if (counts) plansOf(call).update(planned._id, { status: 'complete', immunizationRecordId: _id });
  else if (planned.dueDate.slice(0, 10) < next)
    plansOf(call).update(planned._id, { dueDate: atMidnight(next) });
  return outcome;
}

/** Each dose by itself: one that is refused leaves the others as they are. */
export function outcomeOf(act: () => Fields, about: Fields): Fields {
  try {
    return { ...about, ok: true, result: act() };
  } catch (error) {
    // Only refusals become an answer; any other error goes on to the caller and ends the whole
    // batch.
    if (!(error instanceof Refusal)) throw error;
    return { ...about, ok: false, error: error.body.message };
  }
}

/** What had to wait for a dose that was never given is due when it was, unless one that was given since speaks against it. */
function moveBack(call: Call, { patientId, createdAt, moved = [] }: Row): void {
  const table = plansOf(call);
  for (const { scheduleId, from, to } of moved as MovedDose[]) {
    // A dose that was given meanwhile, or whose day was changed again after the move, is left
    // alone.
    const row = table.get(scheduleId);
    if (row && !isGiven(row) && row.dueDate === to) table.update(scheduleId, { dueDate: from });
  }
  // The restored days may now lie too close to doses recorded after the removed one, so the gaps
  // of those are applied again.
  for (const row of table.by('patientId', String(patientId))) {
    const given = row.immunizationRecordId ? recordsOf(call).get(row.immunizationRecordId) : undefined;
    if (given && String(given.createdAt) > String(createdAt))
      keepGap(call, row, dayGiven(call, given.administeredDate));
  }
}

/** It was never given: the plan is open again, the vial gets its dose back, and no allergy stays of it. */
export function voidDose(call: Call, record: Row, reason: string): Fields {
  if (record.voidedAt) refuse(409, 'This entry is removed already', { code: 'ALREADY_REMOVED' });
  const back = giveBackDose(call, record.vialTaken);
  const changed = recordsOf(call).update(record._id, {
    status: 'entered_in_error',
    fhirStatus: 'entered-in-error',
    voidReason: reason,
    voidedAt: new Date().toISOString(),
    voidedByName: accountName(call.user),
  });
  // Takes the changed record: its voidedAt is what makes noteReaction end the allergy.
  noteReaction(call, changed);
  noteRemoval(call, {
    resource: `Vaccination: ${String(record.vaccineName)}`,
    resourceId: record._id,
    patientId: String(record.patientId),
    reason,
  });
  // The dose is reopened before moveBack runs, because keepGap passes over given doses and could
  // not push this one away from a dose given since.
  for (const row of plansOf(call).by('immunizationRecordId', record._id))
    plansOf(call).update(row._id, { status: 'scheduled', immunizationRecordId: undefined });
  moveBack(call, record);
  return { id: record._id, ...back };
}

/** A severe reaction is an allergy, so that every screen has it; one that was taken back is none. */
export function noteReaction(call: Call, record: Row): void {
  const child = call.table<Patient>('ehr:patients').get(record.patientId);
  if (!child) return;
  const entries = call.table('ehr:allergies');
  // The allergy is tied to the record it came from, so one entered by hand or from another dose is
  // not touched.
  const own = entries.by('immunizationRecordId', record._id).find(each => each.status === 'active');
  const isSevere = record.reactionSeverity === 'severe' && !record.voidedAt;
  const now = new Date().toISOString();
  const names = child.allergies ?? [];
  if (isSevere) {
    const vaccine = String(record.vaccineName);
    const allergen = /vaccine/i.test(vaccine) ? vaccine : `${vaccine} vaccine`;
    const facts = { reaction: record.adverseReactions ?? 'Severe reaction to a dose', severity: 'severe' };
    // A reaction that was already noted only gets its facts renewed; the carers are not told a
    // second time.
    if (own) {
      entries.update(own._id, facts);
      return;
    }
    entries.add({
      patientId: child._id,
      allergen,
      name: allergen,
      ...facts,
      immunizationRecordId: record._id,
      status: 'active',
      recordedDate: now,
      recordedByName: accountName(call.user),
      facilityId: call.facilityId,
    });
    // A statement that no allergy is known is dropped, as it would contradict the new one. The
    // allergen's own name is taken out too, so that it stands in the list once.
    const others = names.filter(name => !isNoKnownAllergy(name) && name !== allergen);
    call.table<Patient>('ehr:patients').update(child._id, { allergies: [...others, allergen] });
    for (const userId of carersNow(call, child._id))
      if (userId !== call.user._id)
        notify(call, userId, {
          title: 'Severe reaction to a vaccine',
          message: `${child.fullName}: ${vaccine}. ${String(facts.reaction)}`,
          patientId: child._id,
          patientName: child.fullName,
          type: 'critical',
          priority: 'urgent',
        });
  } else if (own) {
    // The entry is ended and not deleted, so the history still shows it.
    entries.update(own._id, {
      status: 'ended',
      clinicalStatus: 'inactive',
      endedAt: now,
      endedByName: accountName(call.user),
    });
    // Looked up after this entry has ended, or it would find itself. The name stays on the patient
    // while another active entry has the same allergen.
    const isElsewhere = entries
      .by('patientId', child._id)
      .some(each => each.status === 'active' && each.allergen === own.allergen);
    if (!isElsewhere)
      call
        .table<Patient>('ehr:patients')
        .update(child._id, { allergies: names.filter(name => name !== own.allergen) });
  }
}
