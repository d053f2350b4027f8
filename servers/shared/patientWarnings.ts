import { UNNAMED_ALLERGY } from '#core/clinical/allergyWords';
import type { PatientWarning } from '#core/clinical/patientWarnings';
import { pregnancyText } from '#core/clinical/pregnancy';
import { placeAmongSiblings } from '#core/display/babies';
import { asText, inside } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { roleName } from '../kit/accounts';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import { clockThere, dayThere } from '../kit/wallClock';
import type { Patient } from '../sample/patients';
import { allergiesInForms, isAllergyUnnamed } from './allergiesInForms';
import { comaDanger } from './awareness';
import { bloodLossDanger } from './bloodLoss';
import { isCarer } from './carers';
import { chemotherapyLately } from './chemotherapy';
import { type BedsideAlarm, criticalVitalsOf, earlyWarningOf, newbornDanger } from './criticalVitals';
import { fetalHeartDanger } from './fetalHeart';
import { isolationNow } from './isolation';
import {
  alarmText,
  measuredIn,
  notedCriticals,
  notedText,
  openCriticals,
  valuesIn,
} from './laboratoryCriticals';
import { malnutritionDanger } from './malnutrition';
import { birthDayOf, bornAlike, namesakesOfAnyAge, notEndedHere, recordsOfSameNumber } from './namesakes';
import { isPatientHere } from './patientHere';
import { allergyEntriesOf, babiesBeside } from './patientNow';
import { pregnancyNow } from './pregnancyNow';
import { treatmentTrialsOf } from './research/unit';
import { hospitalClock } from './roster/hospitalClock';
import { isPresentRisk, suicideRiskOf, suicideRiskText } from './suicideRisk';
import { type BookingRow, bookingsOf, openCountsOf, startOf, theatresOf } from './theatre';
import { triageSignsOf } from './triageSigns';
import { isStillOn } from './whereNow';

type Tell = (call: Call, patientId: string) => readonly PatientWarning[];

const isTreating = ({ user }: Call) =>
  isCarer(user) || user.roles.some(role => /pharmac/.test(roleName(role)));

const seenAtTriage: Tell = (call, patientId) =>
  triageSignsOf(call, patientId).map(each => ({ kind: 'triage', ...each, isUrgent: true }));

const criticalResults: Tell = (call, patientId) =>
  openCriticals(call, undefined, patientId).flatMap(result =>
    valuesIn(result).map(row => ({
      kind: 'result',
      text: alarmText(row),
      isUrgent: true,
      at: asText(result.resultedAt),
      // The findings of a picture fill a page, and nothing is measured in them.
      ...(row.value !== undefined && { measured: measuredIn(row) }),
    })),
  );

/** Whoever has taken note has not treated it yet: it stays until somebody has measured again. */
const notedResults: Tell = (call, patientId) =>
  notedCriticals(call, patientId).map(each => ({
    kind: 'noted',
    text: notedText(call, each),
    isUrgent: true,
    at: each.foundAt,
    ...(each.source !== 'imaging' && { measured: { name: each.testName, value: each.value } }),
  }));

const measuredAtBed: Tell = (call, patientId) => {
  const patient = call.table<Patient>('ehr:patients').get(patientId);
  if (!patient) return [];
  const told = (kind: string, found: readonly (BedsideAlarm | undefined)[]) =>
    found.flatMap(each => (each ? { kind, text: each.text, isUrgent: true, at: each.recordedAt } : []));
  return [
    ...told('consciousness', [comaDanger(call, patient)]),
    ...told('reading', criticalVitalsOf(call, patient)),
    ...told('blood loss', [bloodLossDanger(call, patient)]),
    ...told('fetal heart', [fetalHeartDanger(call, patient)]),
    ...told('newborn', [newbornDanger(call, patient)]),
    ...told('score', [earlyWarningOf(call, patient)]),
    ...told('malnutrition', [malnutritionDanger(call, patient)]),
  ];
};

/** A healthy newborn has no discharge of its own: whoever sends its mother home has to hear how it is. */
const newbornsBeside: Tell = (call, patientId) =>
  babiesBeside(call, patientId).flatMap(babyId => {
    const found = [measuredAtBed, criticalResults, notedResults].flatMap(tell =>
      tell(call, babyId).map(({ text }) => text),
    );
    const place = placeAmongSiblings(call.table<Patient>('ehr:patients').get(babyId) ?? {});
    const baby = place ? `Her newborn (${place})` : 'Her newborn';
    return found.length > 0
      ? [{ kind: 'newborn', text: `${baby}: ${found.join(', ')}`, isUrgent: true }]
      : [];
  });

const allergiesToAskFor: Tell = (call, patientId) => {
  const patient = call.table<Patient>('ehr:patients').get(patientId);
  if (!patient) return [];
  const { named, hidden } = allergiesInForms(call, patient);
  return [
    named.length > 0 && `Allergy in a form only: ${named.map(({ allergen }) => allergen).join(', ')}`,
    hidden.length > 0 && 'Allergy in a restricted form only',
    isAllergyUnnamed(call, patient) && UNNAMED_ALLERGY,
  ].flatMap(text => (text ? { kind: 'allergy', text, isUrgent: false } : []));
};

const isolation: Tell = (call, patientId) => {
  const text = isolationNow(call, patientId);
  return text ? [{ kind: 'isolation', text, isUrgent: false }] : [];
};

const suicide: Tell = (call, patientId) => {
  const risk = suicideRiskOf(call, patientId);
  if (!risk) return [];
  const isUrgent = risk.level === 'high' || isPresentRisk(call, risk);
  return [{ kind: 'suicide', text: suicideRiskText(call, risk), isUrgent, at: risk.writtenAt ?? risk.since }];
};

/** Whom a theatre is kept for must not be sent home, nor anywhere else. */
const waitingTheatre: Tell = (call, patientId) =>
  (bookingsOf(call).by('patientId', patientId) as BookingRow[])
    .filter(booking => booking.status === 'confirmed' && isStillOn(booking))
    .map(booking => {
      const theatre = theatresOf(call).get(booking.theatreId)?.name;
      const text = `Emergency operation ${[clockThere(hospitalClock(call), startOf(booking)), theatre].filter(Boolean).join(', ')}`;
      return { kind: 'operation', text, isUrgent: true };
    });

const UNFIT: Readonly<Record<string, string>> = {
  no: 'Not fit for an operation',
  after_treatment: 'Fit for an operation only after treatment',
};

/** What the clinic has written before an operation is read by those who prepare it. */
const beforeOperation: Tell = (call, patientId) => {
  const isPlanned = bookingsOf(call)
    .by('patientId', patientId)
    .some(({ status }) =>
      ['requested', 'under_review', 'scheduled', 'confirmed', 'in_progress'].includes(status),
    );
  const last = isPlanned
    ? call
        .table('ehr:clinical-form-entries')
        .by('patientId', patientId)
        .filter(each => each.formCode === 'PRE_OPERATIVE_ASSESSMENT' && each.facilityId === call.facilityId)
        .map(({ data, amendedAt, entryDate, createdAt }) => ({
          data,
          at: String(amendedAt ?? entryDate ?? createdAt),
        }))
        .sort((a, b) => a.at.localeCompare(b.at))
        .at(-1)
    : undefined;
  if (!last) return [];
  const { fit, ...answers } = inside(last.data);
  const unfit = UNFIT[String(fit)];
  const day = formatDay(dayThere(call, last.at), 'short');
  return [
    unfit && `${unfit}, ${day}`,
    answers.anaesthetics === true && `Trouble with an anaesthetic: ${asText(answers.anaesthetics_detail)}`,
    // "Warfarin, yesterday"
    answers.blood_thinners === true &&
      `Takes blood thinners (asked ${day}): ${asText(answers.blood_thinners_detail)}`,
  ].flatMap(text => (text ? { kind: 'operation', text, isUrgent: false } : []));
};

/** What an operation that is over has not found again. */
const missingThings: Tell = (call, patientId) =>
  bookingsOf(call)
    .by('patientId', patientId)
    .filter(({ status }) => !['in_progress', 'cancelled'].includes(status))
    .flatMap(({ _id }) => openCountsOf(call, _id))
    .map(type => ({ kind: 'count', text: `Operated on: ${type} count does not fit`, isUrgent: true }));

const transfusionReactions: Tell = (call, patientId) => {
  const requests = call.table('ehr:blood-bank/transfusion-requests').by('patientId' as '_id', patientId);
  if (requests.length === 0) return [];
  const ids = requests.map(({ _id }) => _id);
  return call
    .table('ehr:blood-issue-records')
    .all()
    .filter(row => row.adverseReactionAt && ids.includes(String((row.transfusionRequest as Fields)?._id)))
    .slice(-1)
    .map(() => ({ kind: 'transfusion', text: 'Reacted to a transfusion', isUrgent: false }));
};

const pregnancy: Tell = (call, patientId) => {
  const now = pregnancyNow(call, patientId);
  return now ? [{ kind: 'pregnancy', text: pregnancyText(now), isUrgent: false }] : [];
};

const cancerTreatment: Tell = (call, patientId) => {
  const text = isTreating(call) ? chemotherapyLately(call, patientId) : undefined;
  return text ? [{ kind: 'chemotherapy', text, isUrgent: false }] : [];
};

/** A trial's medicine stands in no order: whoever treats or dispenses asks its study team what may go with it. */
const trials: Tell = (call, patientId) =>
  isTreating(call)
    ? treatmentTrialsOf(call, patientId).map(({ protocolNumber }) => ({
        kind: 'trial',
        text: `In trial ${protocolNumber}`,
        isUrgent: false,
      }))
    : [];

function recordsTold(what: string, records: readonly Patient[]): PatientWarning[] {
  if (records.length === 0) return [];
  const numbers = records
    .slice(0, 2)
    .map(({ mrn, isDeceased }) => (isDeceased ? `${mrn} (recorded as deceased)` : mrn));
  const more = records.length > 2 ? ` or ${records.length - 2} others` : '';
  return [{ kind: 'record', text: `${what} ${numbers.join(', ')}${more}`, isUrgent: false }];
}

/** Allergies and medicines may stand in the record of before: nothing joins the two. */
const otherRecords: Tell = (call, patientId) => {
  const patient = call.table<Patient>('ehr:patients').get(patientId);
  if (!patient) return [];
  // What nobody here may open would help nobody, and tell who is a patient elsewhere.
  const isOther = (each: Patient) => each._id !== patientId && isPatientHere(call, each);
  const sameNumber = recordsOfSameNumber(call, patient).filter(isOther);
  const alike = patient.dateOfBirth
    ? bornAlike(call, patient).filter(isOther)
    : namesakesOfAnyAge(call, patient, isOther);
  const others = alike.filter(each => !sameNumber.includes(each));
  const isSameDay = patient.dateOfBirth && others.every(each => birthDayOf(each) === birthDayOf(patient));
  const withAllergies = (records: readonly Patient[]) => (warning: PatientWarning) => {
    const known = records.flatMap(each => allergyEntriesOf(call, each));
    const allergies = new Set(notEndedHere(call, patient, known).map(({ allergen }) => allergen));
    return allergies.size > 0
      ? { ...warning, text: `${warning.text}, allergic to ${[...allergies].join(', ')}` }
      : warning;
  };
  return [
    ...recordsTold('Same ID number as', sameNumber).map(withAllergies(sameNumber)),
    ...(isSameDay
      ? recordsTold('Same name and birth date as', others).map(withAllergies(others))
      : recordsTold('May have an older record:', others)),
  ];
};

/**
 * What each part of the hospital tells everybody who has the patient before them, the gravest first. All else stays where
 * it was found: infections that are passed on by sex, HIV, what somebody has told in Mental Health.
 */
const TOLD_BY: Readonly<Record<string, Tell>> = {
  triage: seenAtTriage,
  'laboratory and imaging': criticalResults,
  'what was noted': notedResults,
  'the bedside': measuredAtBed,
  'beside their mother': newbornsBeside,
  forms: allergiesToAskFor,
  'Mental Health': suicide,
  'emergencies in theatre': waitingTheatre,
  'before operations': beforeOperation,
  theatres: missingThings,
  'blood bank': transfusionReactions,
  wards: isolation,
  maternity: pregnancy,
  oncology: cancerTreatment,
  research: trials,
  registration: otherRecords,
};

/** They have the patient's name before them, and not the patient. */
const FAR_AWAY = /billing|research|investigator|data officer|catering|maintenance/;

export function isTold(call: Call, patientId: string): boolean {
  const { isDeceased } = call.table<{ isDeceased?: boolean }>('ehr:patients').get(patientId) ?? {};
  return !isDeceased && !call.user.roles.every(role => FAR_AWAY.test(roleName(role)));
}

/** What the patient's head says on every screen; allergies stand beside it. */
export function patientWarnings(call: Call, patientId: string): PatientWarning[] {
  if (!isTold(call, patientId)) return [];
  const told = Object.values(TOLD_BY).flatMap(tell => tell(call, patientId));
  // Two orders may have brought the same value.
  return told.filter(({ text }, at) => told.findIndex(each => each.text === text) === at);
}

/** For lists and beds: who must not be left alone is not "stable". */
export const suicideWarnings = (call: Call, patientId: string): string[] =>
  isTold(call, patientId)
    ? suicide(call, patientId).flatMap(({ text, isUrgent }) => (isUrgent ? text : []))
    : [];

/** For lists and beds, too: whoever sends a mother home sends her newborn with her. */
export const newbornWarnings = (call: Call, patientId: string): string[] =>
  isTold(call, patientId) ? newbornsBeside(call, patientId).map(({ text }) => text) : [];
