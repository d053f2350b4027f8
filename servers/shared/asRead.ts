import { refuse } from '../kit/answers';
import { type Call, named, type Route } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Department } from '../sample/places';
import { readsSexualHealth } from './carers';
import { accessIn } from './departmentAccess';
import { patientIn } from './patientHere';
import {
  isAntiretroviral,
  isCodeOfSexualHealth,
  isOfSexualHealth,
  mayTellOfSexualHealth,
  namesSexualHealth,
  tellsOfSexualHealth,
} from './referrals/scope';
import { holdsRight } from './rights';

/** Fields of a patient that name one illness after the other, as one text or as a list. */
const LISTS = ['chronicConditions', 'acuteConditions'];

const namesIn = (list: unknown): string[] =>
  (Array.isArray(list) ? list : String(list ?? '').split(','))
    .map(name => String(name).trim())
    .filter(Boolean);
const isHidden = (name: string) => isOfSexualHealth({ diagnosis: name });
const likeBefore = (list: unknown, names: string[]) => (Array.isArray(list) ? names : names.join(', '));

function listAsRead(list: unknown): unknown {
  const names = namesIn(list);
  const read = names.filter(each => !isHidden(each));
  return read.length === names.length ? list : likeBefore(list, read);
}

const confidentialClinics = (call: Call) =>
  call
    .table<Department>('ehr:departments')
    .by('facilityId', call.facilityId)
    .filter(each => each.confidential);

/** Those who treat people, the laboratory, and whoever belongs to one of the confidential clinics: they know its patients. */
const readsAll = (call: Call): boolean =>
  readsSexualHealth(call) ||
  confidentialClinics(call).some(clinic => accessIn(call, clinic).tabs.specialty !== 'none');

/** Of medicines also whoever orders or dispenses them. */
const readsMedicines = (call: Call): boolean =>
  readsAll(call) || holdsRight(call, 'medication:dispense', 'order:create');

/** The same where an answer calls a patient's illnesses otherwise. */
export const readableIllnesses = (call: Call, list: string): unknown =>
  readsAll(call) ? list : listAsRead(list);

/** What stands in place of what somebody may not read; nobody writes this of their own accord. */
const HIDDEN = 'Confidential information';
const HIDDEN_MEDICINE = 'Confidential medicine';
const SOME_CLINIC = 'Clinic';

const isAddress = (text: string) => /^(\w+:\/\/|data:|\/)\S+$/.test(text);
const isCode = (name: string) => /^(icd\w*|diagnosisCode|code)$/i.test(name);

/** Most texts of an answer name a record or a moment, and hold no words. */
const isIdentifier = (text: string) =>
  text.length === 36 && text[8] === '-' && text[13] === '-' && text[18] === '-';
const isMoment = (text: string) =>
  text.length === 24 && text[4] === '-' && text[10] === 'T' && text[23] === 'Z';

/** A clinic may be called "ART" or "Grace": these letters stand in other words, and in people's names. */
function withoutClinic(name: string, text: string, clinic: string): string {
  if (/(first|middle|last)Name$/i.test(name)) return text;
  if (text === clinic) return SOME_CLINIC;
  return clinic.includes(' ') ? text.replaceAll(clinic, SOME_CLINIC) : text;
}

/** How somebody who treats nobody reads the words about a patient. */
function readerOf(call: Call) {
  const seesMedicines = readsMedicines(call);
  const closed = confidentialClinics(call);
  const textAsRead = (name: string, text: string): string | undefined => {
    if (isMoment(text)) return text;
    const isClosed = closed.some(({ _id }) => _id === text);
    if (isIdentifier(text)) return isClosed ? undefined : text;
    const namesClinic = closed.some(({ name }) => text.includes(name));
    if ((!isClosed && !namesClinic && !mayTellOfSexualHealth(text)) || isAddress(text)) return text;
    if (namesSexualHealth(text)) return HIDDEN;
    if (!seesMedicines && isAntiretroviral(text)) return HIDDEN_MEDICINE;
    if (isCode(name) && isCodeOfSexualHealth(text)) return undefined;
    if (isClosed) return undefined;
    return closed.reduce((told, clinic) => withoutClinic(name, told, clinic.name), text);
  };
  return { seesMedicines, textAsRead };
}

/** Under these names somebody may ask for a code; a bed or a room is called "B21", too. */
const SEARCHES = /search|diagnos|^q(uery)?$/i;

/** Who reads what was decided there already: by department, question or study, or because a register needs the cause. */
const DECIDED =
  /^\/(department-workspace|custom-forms\/(?!patients)|hct|research|chat|activity-log|registry\/(deaths|postmortems))/;
const OF_PATIENT =
  'patientId patientName patient mrn subject motherId encounterId referralId invoiceId'.split(' ');
const OF_MEDICINE = ['medicationName', 'medicationNames', 'medicineName', 'drugName'];
const holds = (value: object, names: readonly string[]) => names.some(name => name in value);
/** Lists in which a name can be looked for among a clinic's patients: "1 found" would say as much as the row. */
const COUNTS_PATIENTS = /^\/(patients(\/search|\/directory.*)?|appointments\/all(\/list)?)$/;

const isAllergy = (name: string) => /^allerg/i.test(name);
const isPart = (value: unknown): value is object => typeof value === 'object' && value !== null;

/** The very same where no part changes: most rows of a long answer hold nothing to hide, and need no copy. */
function withParts(whole: object, partAsRead: (part: unknown, name: string) => unknown): object {
  let copy: Fields | undefined;
  // Without a list of entries for each: answers have hundreds of thousands of them.
  for (const name in whole) {
    const part = (whole as Fields)[name];
    const read = partAsRead(part, name);
    if (read === part) continue;
    copy ??= (Array.isArray(whole) ? [...whole] : { ...whole }) as Fields;
    copy[name] = read;
  }
  return copy ?? whole;
}

const listsAsRead = (value: unknown, name = ''): unknown => {
  if (LISTS.includes(name)) return listAsRead(value);
  return isPart(value) ? withParts(value, listsAsRead) : value;
};

/**
 * Illnesses, medicines and clinics go along with beds, visits, bills, tasks and whatever else shows a patient, so it is decided
 * where answers leave the server: who doesn't treat people reads there of no HIV and no other sexually transmitted infection.
 * Allergies stay, for safety, and so does what speaks of no patient, such as a list of departments.
 */
export function answerAsRead(
  call: Call,
  { path }: Pick<Route, 'path'>,
): ((answer: unknown) => unknown) | undefined {
  if (!call.isSignedIn || readsAll(call)) return undefined;
  // Whoever reports a picture has to know what was asked.
  const isImaging =
    (call.server === 'pacs' || path.startsWith('/imaging')) && holdsRight(call, 'imaging:update');
  // Nor is a danger hidden from whoever hands the medicine out.
  const isPharmacy = /^\/(pharmacy|medications)\//.test(path) && readsMedicines(call);
  const isDecided = isImaging || isPharmacy || call.session?.server !== 'ehr' || DECIDED.test(path);
  if (isDecided) return listsAsRead;

  const { seesMedicines, textAsRead } = readerOf(call);
  // Who asks for everybody who has it would read their names.
  const isAsking = Object.entries(call.query).some(
    ([name, text]) => textAsRead(SEARCHES.test(name) ? 'code' : name, text) !== text,
  );
  const isCounting = isAsking && COUNTS_PATIENTS.test(path);
  const isOfNobody = (row: unknown) => !holds(Object(row), OF_PATIENT);
  const isAllOfPatient = call.server === 'pacs' || patientIn(path) !== undefined;
  const asRead = (value: unknown, name: string, isOfPatient: boolean): unknown => {
    if (LISTS.includes(name)) return listAsRead(value);
    if (typeof value === 'string') {
      const text = isOfPatient ? textAsRead(name, value) : value;
      return text === value || isAllergy(name) ? value : text;
    }
    if (typeof value === 'number')
      return isCounting && !/^(page|limit)$/.test(name) && !isAllergy(name) ? 0 : value;
    if (!isPart(value) || isAllergy(name)) return value;
    const isTold = (isOfPatient || holds(value, OF_PATIENT)) && !(seesMedicines && holds(value, OF_MEDICINE));
    const part = isAsking && Array.isArray(value) ? value.filter(isOfNobody) : value;
    return withParts(part, (each, under) => asRead(each, under, isTold));
  };
  return answer => asRead(answer, '', isAllOfPatient);
}

/** A paper is whole or not there: whoever gets it relies on what it says. */
export function needReadable(call: Call, paper: unknown): void {
  if (readsAll(call)) return;
  const { textAsRead } = readerOf(call);
  // Only what is said counts: every form for pregnant women asks for syphilis.
  JSON.stringify(paper, (name, value) => {
    if (typeof value === 'string' && textAsRead(name, value) !== value)
      refuse(403, 'This holds what is confidential: those who treat the patient print it', {
        code: 'NO_RIGHT',
      });
    return value;
  });
}

/** Whoever has chosen a department that is really called "Clinic" sends its identifier with it. */
function isUnread(part: Fields, name: string): boolean {
  const value = part[name];
  const isPlace = /^(department|clinic|ward)(Name)?$/.test(name) && !part.departmentId;
  return value === HIDDEN || value === HIDDEN_MEDICINE || (value === SOME_CLINIC && isPlace);
}

/** Fields of a change that come back as somebody read them in place of the truth: they change nothing. */
export const unreadIn = (call: Call): string[] =>
  call.session?.server !== 'ehr' || readsAll(call)
    ? []
    : Object.keys(call.body).filter(name => isUnread(call.body, name));

/** The same of a part that is sent whole, such as a line of a bill. */
export const withUnread = (part: Fields, before: Fields = {}): Fields =>
  Object.fromEntries(
    Object.entries(part).map(([name, value]) => [name, isUnread(part, name) ? before[name] : value]),
  );

/** Whoever saves a list as they read it takes nothing off it that they could not read. */
export function withHiddenIllnesses(call: Call, before: Fields, changes: Fields): Fields {
  if (readsAll(call)) return changes;
  const lists = LISTS.filter(list => list in changes).map(list => {
    const hidden = namesIn(before[list]).filter(isHidden);
    return [list, likeBefore(changes[list], [...new Set([...namesIn(changes[list]), ...hidden])])];
  });
  return { ...changes, ...Object.fromEntries(lists) };
}

/** Of an order for a medicine what doesn't tell which one it is. */
const ORDERED =
  'id kind orderType status patientId encounterId facilityId doctorId doctorName createdAt prescribedAt startDate endDate duration durationUnit frequency isDispensed dispensedAt administeredAt'.split(
    ' ',
  );

/** A medicine against HIV tells as much as a diagnosis: who neither treats nor dispenses reads that there is one. */
export function medicinesAsRead(call: Call, orders: readonly Row[]): Row[] {
  if (readsMedicines(call)) return [...orders];
  const unnamed = (order: Row): Row => ({
    ...named(order, ORDERED),
    _id: order._id,
    medicationName: HIDDEN_MEDICINE,
  });
  return orders.map(order => (tellsOfSexualHealth(order) ? unnamed(order) : order));
}
