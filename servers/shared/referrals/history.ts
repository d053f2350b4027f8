/*
 * Decides how much of a patient's history goes along with a referral, and builds it. A scope read
 * by scopeIn is checked against consent and the facility's settings by checkScope, while
 * needsApproval tells whether it has to wait. snapshotOf turns a scope into the sections that are
 * shown, and issuePacket keeps such a snapshot as a numbered version. Beside the packets, rows in
 * 'data-sharing' open the record itself to the receiving facility; shareWithReferral, reshare and
 * endShare add, change and revoke them. Callers have to run the checks themselves: neither
 * building nor sharing repeats them.
 */
import { medicineFactsOf, wordedRhythm } from '#core/clinical/medicineFacts';
import { isAdmin } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import type { StoredBodyMap } from '#servers/sample/bodyMaps';
import type { Reading } from '#servers/sample/care';
import type { Encounter } from '#servers/sample/encounters';
import type { Patient } from '#servers/sample/patients';
import type { StoredSharing } from '#servers/sample/referralCases';
import { moreIllnesses } from '../diagnoses';
import { nameWithDoubt } from '../laboratoryControls';
import { currentMedicinesOf } from '../medicines';
import { everyAllergyOf } from '../namesakes';
import { inUsualUnit, readingsAt } from '../readings';
import { operationTold } from '../theatre';
import type { StoredReferral } from './cases';
import { categoriesFor, type Scope, SECTIONS, SENSITIVE, sectionsOf, sensitiveKind, spanOf } from './scope';

/**
 * Only the order counts: a scope is above the ceiling when its number is greater.
 */
const RANK: Record<string, number> = { minimum: 0, episode: 1, recent: 2, full: 3 };

export interface Settings {
  defaultPresets: Record<string, string>;
  clinicianCeiling: string;
  approvalMode: string;
  allowSensitive: boolean;
  allowOnwardSharing: boolean;
  autoApproveRecordsRequests: boolean;
  liveShareDaysAfterClose: number;
}

/**
 * Holds for a facility that has stored no settings, and fills in whatever a stored row leaves out.
 */
const USUAL: Settings = {
  defaultPresets: { emergency: 'episode', back_referral: 'episode', inter_facility: 'episode' },
  clinicianCeiling: 'recent',
  approvalMode: 'above_ceiling',
  allowSensitive: true,
  allowOnwardSharing: true,
  autoApproveRecordsRequests: false,
  liveShareDaysAfterClose: 30,
};

/**
 * The merge is shallow: a stored defaultPresets replaces the usual one as a whole, so a priority
 * that it lacks has no preset.
 */
export const settingsOf = (call: Call, facilityId = call.facilityId): Settings => ({
  ...USUAL,
  ...call.table<Settings>('referral-settings').get(facilityId),
});

export const settingsAnswer = (call: Call): Fields => {
  // The row's own identifiers and times are taken off, so that only settings reach the answer.
  const { _id, id, createdAt, updatedAt, ...settings } = settingsOf(call) as Settings & Fields;
  return {
    settings,
    options: {
      sections: Object.entries(SECTIONS).map(([key, label]) => ({ key, label })),
      sensitiveCategories: SENSITIVE.filter(([key]) => categoriesFor(call, [key]).length > 0).map(
        ([key, words]) => ({ key, label: words[0]!.toUpperCase() + words.slice(1) }),
      ),
    },
  };
};

/** A custom choice counts as what it could hold. */
const rankOf = ({ preset, window }: Scope) => RANK[preset] ?? (window?.from ? 2 : 3);

/**
 * With the usual ceiling 'recent' (2), 'episode' (1) goes out at once and 'full' (3) waits. A
 * custom choice with a start date ranks 2 and passes, one without ranks 3 and waits. Emergencies
 * and Admins never wait, not even where the mode is 'always'.
 */
export function needsApproval(call: Call, scope: Scope | undefined, priority: unknown): boolean {
  const { approvalMode, clinicianCeiling } = settingsOf(call);
  if (!scope || isAdmin(call.user) || approvalMode === 'none' || priority === 'emergency') return false;
  // A ceiling that RANK does not know counts as 3, and nothing ranks above that.
  return approvalMode === 'always' || rankOf(scope) > (RANK[clinicianCeiling] ?? 3);
}

/**
 * Lets missing values be compared and sorted like dates: as an empty string they come before any
 * date, so a row without one drops out as soon as the span has a start.
 */
const text = (value: unknown) => (value === undefined || value === null ? '' : String(value));

/** Readings that were taken in one round are one line. */
function rounds(readings: readonly Reading[]): Fields[] {
  // Keyed by the exact recordedAt. A Map keeps the order of insertion, so the lines come out in
  // the order in which their times first appear among the readings.
  const byTime = new Map<string, Fields>();
  const names: Record<string, string> = {
    'heart-rate': 'heartRate',
    temperature: 'temperature',
    'oxygen-saturation': 'oxygenSaturation',
  };
  for (const reading of readings) {
    const { recordedAt, kind, systolic, diastolic } = reading;
    // Stands before the round is created: a time at which only other kinds were measured gets no
    // empty line.
    if (kind !== 'blood-pressure' && !names[kind]) continue;
    // A pulse and a temperature with the same recordedAt fill one object; a second reading of the
    // same kind at that moment overwrites the first.
    const round = byTime.get(recordedAt) ?? { recordedAt };
    byTime.set(recordedAt, round);
    if (kind === 'blood-pressure') Object.assign(round, { systolicBP: systolic, diastolicBP: diastolic });
    else round[names[kind]!] = inUsualUnit(reading);
  }
  return [...byTime.values()];
}

/**
 * What a facility that gets this scope sees: the preview, the packet and the live share are all made here. A facility
 * shares only what it holds itself.
 */
export function snapshotOf(call: Call, patientId: string, scope: Scope, facilityId: string) {
  const patient = call.table<Patient>('patients').need(patientId);
  const { includeSensitive = [] } = scope;
  const { since, until } = spanOf(scope);
  // Raised by isShared while the parts below are being made, so it is complete only once safety
  // and sections both exist.
  let withheldCount = 0;
  // Not a mere test: each refusal is counted. Call it only for rows that would otherwise go out,
  // or the snapshot reports something withheld that the scope never covered.
  const isShared = (row: object): boolean => {
    const kind = sensitiveKind(call, row as Fields);
    if (!kind || includeSensitive.includes(kind[0])) return true;
    withheldCount += 1;
    return false;
  };
  // Rows that name no facility count as this one's. The column given as at is both the date held
  // against the span and the one sorted by, newest first. Nothing is judged sensitive here; that
  // is left to shared or to the section.
  const rows = <T extends object = Row>(table: string, at: string): (T & Row)[] =>
    call
      .table<T>(table)
      .by('patientId' as keyof T & string, patientId)
      .filter(each => !each.facilityId || each.facilityId === facilityId)
      .filter(each => text(each[at as keyof T]) >= since && text(each[at as keyof T]) <= until)
      .sort((a, b) => text(b[at as keyof T]).localeCompare(text(a[at as keyof T])));
  // Facility and span are filtered first, so a sensitive row from outside the span is not counted
  // as withheld.
  const shared = <T extends object = Row>(table: string, at: string) => rows<T>(table, at).filter(isShared);
  const stays = () => shared<Encounter>('encounters', 'startedAt');

  // Functions rather than finished lists: only the sections that the scope names are read, and
  // only their refusals are counted.
  const make: Record<string, () => Fields[]> = {
    encounters: () =>
      stays()
        .filter(each => each.type !== 'IPD')
        .map(each => ({
          date: each.startedAt,
          type: each.type === 'ED' ? 'Emergency' : 'Outpatient visit',
          department: each.department,
          chiefComplaint: each.reasonForVisit,
          diagnosis: each.diagnosis,
        })),
    admissions: () =>
      stays()
        .filter(each => each.type === 'IPD')
        .map(each => ({
          admissionDate: each.startedAt,
          dischargeDate: each.endedAt,
          department: each.department,
          ward: each.ward,
          finalDiagnosis: each.diagnosis,
        })),
    // Judged by the medicine's name instead of the whole order, and only after the kind: an order
    // for anything else never reaches isShared.
    medications: () =>
      rows('orders', 'createdAt')
        .filter(each => each.kind === 'medication' && isShared({ name: medicineFactsOf(each).name }))
        .map(each => {
          const { name, dose } = medicineFactsOf(each);
          const frequency = wordedRhythm(each);
          return { prescribedAt: each.createdAt, name, dosage: dose, frequency, status: each.status };
        }),
    labs: () =>
      shared('lab-results', 'resultedAt').map(each => ({
        date: each.resultedAt,
        testName: nameWithDoubt(call, each),
        value: each.value,
        unit: each.unit,
        abnormal: each.flag !== 'normal',
        critical: each.flag === 'critical',
      })),
    imaging: () =>
      shared('imaging-requests', 'requestedAt').map(each => ({
        requestedAt: each.requestedAt,
        modality: each.modality,
        bodyPart: each.bodyPart,
        laterality: each.laterality,
        studyDescription: each.studyDescription,
        impression: each.impression,
        status: each.status,
      })),
    procedures: () =>
      shared('theatre-bookings', 'scheduledStart').map(each => ({
        date: each.scheduledStart,
        name: operationTold(call, each),
        status: each.status,
      })),
    // Reversed before the grouping, since rounds keeps the order it is given.
    vitals: () =>
      rounds(
        readingsAt(call, patientId, facilityId)
          .filter(({ recordedAt }) => recordedAt >= since && recordedAt <= until)
          .reverse(),
      ),
    immunizations: () =>
      rows('immunization', 'administeredDate')
        .filter(each => !each.voidedAt)
        .map(each => ({
          date: each.administeredDate,
          vaccine: each.vaccineName,
          dose: each.doseNumber,
        })),
    maternal: () => [],
    documents: () =>
      shared('previous-uploads', 'uploadedAt')
        .filter(each => !each.removed)
        .map(each => ({ date: each.uploadedAt, fileName: each.fileName, category: each.category })),
    clinical_forms: () =>
      shared('custom-form-entries', 'submittedAt')
        .filter(each => each.status !== 'entered_in_error')
        .map(each => ({
          date: each.submittedAt,
          formCode: each.formName ?? each.formCode,
          isSigned: each.isSigned,
        })),
    department_records: () => [],
    body_maps: () => {
      // Body maps are taken whatever their date: the span of the scope is not applied to them.
      const maps = call
        .table<StoredBodyMap>('body-maps')
        .by('patientId', patientId)
        .filter(each => !each.removed && (!each.facilityId || each.facilityId === facilityId));
      // Of a chain only the newest map is left: if B supersedes A, only B is shown. Removed maps
      // are already gone by then, so when B is removed, A stands again.
      const replaced = new Set(maps.map(each => each.supersedesId));
      return maps.filter(each => !replaced.has(each._id)) as unknown as Fields[];
    },
  };

  // Conditions have no span either: an illness that began long ago still matters to whoever treats
  // the patient now.
  const listed = call
    .table('conditions')
    .by('patientId', patientId)
    .filter(each => !each.facilityId || each.facilityId === facilityId);
  // Holds the codes of inactive conditions too, not just of those listed as active below.
  const listedCodes = listed.map(({ icdCode }) => icdCode);
  // Goes with every snapshot, whichever sections and span were chosen.
  const safety = {
    bloodGroup: patient.bloodGroup,
    allergies: everyAllergyOf(call, patient).map(({ allergen, severity, reaction }) => ({
      allergen,
      severity,
      reaction,
    })),
    activeProblems: [
      ...listed
        .filter(each => each.status === 'active' && isShared(each))
        .map(({ condition, icdCode }) => ({ condition, icdCode })),
      ...moreIllnesses(call, patientId, listedCodes, facilityId)
        .map(({ text, code: icdCode }) => ({ condition: text, icdCode }))
        .filter(isShared),
    ],
    activeMedications: currentMedicinesOf(call, patientId).map(order => {
      const { name, strength, dose } = medicineFactsOf(order);
      const medicine = [name, strength].filter(Boolean).join(' ');
      return { name: medicine, dosage: dose, frequency: wordedRhythm(order) };
    }),
  };
  // The sections are made here. A key without a maker is left out instead of causing an error.
  const sections = Object.fromEntries(
    sectionsOf(scope).flatMap(key => (make[key] ? [[key, make[key]()]] : [])),
  );
  // Must come after safety and sections, as it reads the finished count. The receiver's snapshot
  // says only that something was withheld; the number is returned beside it.
  const snapshot = {
    patient: { id: patientId, name: patient.fullName },
    sections: { safety_summary: safety, ...sections },
    withheld: withheldCount > 0,
  };
  return { snapshot, withheldCount };
}

export interface Packet {
  _id: string;
  referralId: string;
  version: number;
  scope: Scope;
  snapshot: Fields;
  withheldCount: number;
  createdAt: string;
}

export const packetsOf = (call: Call) => call.table<Packet>('referral-packets');

/** Issues the next version of what goes with a referral; what was sent stays as it was. */
export function issuePacket(call: Call, row: StoredReferral, scope: Scope): Packet & Row {
  const { _id: referralId, patientId, referredFromFacility } = row;
  // Counts the packets there are: with two issued, the next is version 3. Deleting one would give
  // a number out twice.
  const version = packetsOf(call).by('referralId', referralId).length + 1;
  // Made from the records of the facility that sent the referral, even when somebody elsewhere
  // makes the call.
  const content = snapshotOf(call, patientId, scope, referredFromFacility);
  return packetsOf(call).add({ referralId, version, scope, ...content });
}

const isScope = (value: unknown): value is Scope =>
  typeof value === 'object' && value !== null && typeof (value as Scope).preset === 'string';

/**
 * A missing or null historyScope means that no history was chosen, and is no error; anything else
 * without a preset in words is refused with 400.
 */
export const scopeIn = (body: Fields): Scope | undefined => {
  const { historyScope } = body;
  if (historyScope === undefined || historyScope === null) return undefined;
  if (!isScope(historyScope)) refuse(400, 'historyScope needs a preset');
  return historyScope;
};

/** Records that went with a referral stand among the facility's other shares: it can end them like those. */
export function shareWithReferral(call: Call, row: StoredReferral, scope: Scope): void {
  // Without a receiving facility in the system there is nobody to whom the record could be opened.
  if (row.channel === 'external' || !row.referredToFacility) return;
  // Approved from the start: whatever approval the scope needs has to be settled before this is
  // called.
  call.table<StoredSharing>('data-sharing').add({
    patientId: row.patientId,
    sourceFacilityId: row.referredFromFacility,
    requestingFacilityId: row.referredToFacility,
    route: 'referral',
    referralId: row._id,
    reason: row.reasonShort ?? row.reasonForReferral,
    requestedScope: scope,
    status: 'approved',
    requestedAt: new Date().toISOString(),
  });
}

/** The record itself is shared as far as what went with the referral; false where no share of it is open. */
export function reshare(call: Call, referralId: string, scope: Scope): boolean {
  const shares = call.table<StoredSharing>('data-sharing');
  // A revoked share is not opened again by a new scope; the caller learns from false that nothing
  // was changed.
  const open = shares
    .by('referralId', referralId)
    .filter(({ route, status }) => route === 'referral' && status === 'approved');
  for (const { _id } of open) shares.update(_id, { requestedScope: scope });
  return open.length > 0;
}

/** Who does not look after the patient after all keeps nothing of their record; other shares go on. */
export function endShare(call: Call, referralId: string): void {
  const shares = call.table<StoredSharing>('data-sharing');
  for (const { _id, route, status } of shares.by('referralId', referralId))
    if (route === 'referral' && status === 'approved')
      shares.update(_id, { status: 'revoked', decisionReason: 'The referral has ended' });
}

/** The sending facility has taken the shared history back. */
export const isTakenBack = (call: Call, referralId: string): boolean =>
  call
    .table<StoredSharing>('data-sharing')
    .by('referralId', referralId)
    .some(each => each.route === 'referral' && each.status === 'revoked');

/**
 * Sensitive information goes out only with the patient's word, and where the facility allows it; so does the right to pass
 * the records on, which its Admins give.
 */
export function checkScope(
  call: Call,
  scope: Scope | undefined,
  consent: unknown,
  { includeSensitive: former = [], onwardSharing }: Partial<Scope> = {},
): void {
  // A right that the former scope already held may stay, whoever is calling. Granting it anew
  // takes both the facility's setting and an Admin.
  if (scope?.onwardSharing && !onwardSharing && !(settingsOf(call).allowOnwardSharing && isAdmin(call.user)))
    refuse(403, 'This facility’s records may not be passed on to others', { code: 'NO_RIGHT' });
  // Consent is asked only for sensitive categories; a scope without them is done here.
  if (!scope?.includeSensitive?.length) return;
  // Only what is new needs the right to decide: from ['a'] to ['a', 'b'] just 'b' is looked up,
  // and if categoriesFor returns nothing for it, 0 < 1 refuses.
  const added = scope.includeSensitive.filter(category => !former.includes(category));
  if (categoriesFor(call, added).length < added.length)
    refuse(403, 'Those who treat the patient decide whether this goes along', { code: 'NO_RIGHT' });
  // This and the consent hold for the whole list, even when no category was added.
  if (!settingsOf(call).allowSensitive) refuse(422, 'This facility does not share sensitive information');
  // Compared strictly, so the text 'true' does not count as consent.
  if (consent !== true)
    refuse(422, 'Sensitive information needs the patient’s explicit consent', {
      code: 'SENSITIVE_CONSENT_REQUIRED',
    });
}
