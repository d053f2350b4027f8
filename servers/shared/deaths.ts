/*
 * Joins a death with its patient, autopsies and morgue bay, and supplies what its certificate
 * says. `deceasedOf` feeds both the shown record and the certificate, so both describe the person
 * alike. For a certificate, `content` checks the facility and whether it may be issued, then
 * gathers the fields; `issued` later writes the status and number back. From then on
 * `needIssuable` lets that death through at its first line.
 */
import { inWords } from '#core/kit/words';
import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import type { DeathEntry } from '#servers/sample/deaths';
import type { Patient } from '#servers/sample/patients';
import type { PostmortemEntry } from '#servers/sample/postmortems';
import { needRight } from './rights';
import { staffNamed } from './staffPerson';

export type Death = DeathEntry & Row;
export type Postmortem = PostmortemEntry & Row;

export const deathsOf = (call: Call) => call.table<DeathEntry>('deaths');
export const postmortemsOf = (call: Call) => call.table<PostmortemEntry>('postmortems');

/** What the newborn unit has told of a death is no registration yet. */
export const isRegistered = (call: Call, patientId: string): boolean =>
  deathsOf(call)
    .by('deceasedId', patientId)
    .some(each => each.isRegistered !== false);

/** Who has died here without anybody having registered it. */
export const unregisteredDeaths = (call: Call): (Patient & Row)[] =>
  call
    .table<Patient>('patients')
    .by('isDeceased', true)
    .filter(each => each.facilityId === call.facilityId && !isRegistered(call, each._id)) as (Patient &
    Row)[];

/**
 * A death of another facility is answered with 404 rather than 403, so the caller does not learn
 * that it exists.
 */
export function needDeath(call: Call, id: unknown): Death {
  const death = deathsOf(call).need(id);
  return death.facilityId === call.facilityId ? death : refuse(404, 'There is no such death record');
}

export function deceasedOf(call: Call, death: DeathEntry): Fields {
  const patient = call.table<Patient>('patients').get(death.deceasedId ?? '');
  // Without a patient record, the result holds only what the death itself notes of the person, so
  // callers cannot count on `_id` or `mrn`.
  if (!patient) return { ...death.person, isDeceased: true, deceasedDate: death.dateOfDeath };
  // The fields are picked by hand: a new field of the patient reaches screens and certificate only
  // once it is added here. The date of death comes from the death, not from the patient.
  const { _id, firstName, lastName, fullName: name, gender, dateOfBirth, mrn, veltoId, nationalId } = patient;
  return {
    _id,
    id: _id,
    firstName,
    lastName,
    name,
    gender,
    dateOfBirth,
    dateOfBirthEstimated: patient.dateOfBirthEstimated,
    mrn,
    veltoId,
    nationalId,
    bornAt: patient.bornAt,
    address: patient.address,
    village: patient.village,
    nationality: patient.nationality,
    occupation: patient.occupation,
    profilePhoto: patient.profilePhoto,
    isDeceased: true,
    deceasedDate: death.dateOfDeath,
  };
}

/** The autopsy that counts: a cancelled one only where there is no other. */
export function latestAutopsy(call: Call, deathId: string): Postmortem | undefined {
  // Oldest request first, because both picks below search from the end. With one completed case of
  // 1 May and a cancelled one of 3 May, that of 1 May counts; if both are cancelled, that of 3
  // May.
  const cases = postmortemsOf(call)
    .by('deathRecordId', deathId)
    .sort((a, b) => a.requestedAt.localeCompare(b.requestedAt));
  return cases.findLast(({ status }) => status !== 'cancelled') ?? cases.at(-1);
}

/** Who lies in a bay follows from the deaths: no bay is free while somebody is in it. */
export const occupantOfBay = (call: Call, bayId: string): Death | undefined =>
  deathsOf(call)
    .by('morgueBayId', bayId)
    .find(({ bodyStatus }) => bodyStatus !== 'Released');

export function shownDeath(call: Call, death: Death): Fields {
  // `person` stays out of the answer as a field of its own; `deceasedOf` still reads it from
  // `death`.
  const { person, ...own } = death;
  const deceased = deceasedOf(call, death);
  const autopsy = latestAutopsy(call, death._id);
  const bay = death.morgueBayId ? call.table('morgue-bays').get(death.morgueBayId) : undefined;
  return {
    ...own,
    id: death._id,
    deceased,
    patient: deceased,
    deceasedName: deceased.name,
    morgueBay: bay?.bayNumber ?? own.morgueBay,
    certifiedByName: staffNamed(call, death.certifiedBy)?.name ?? own.certifiedBy,
    latestAutopsy: autopsy && {
      id: autopsy._id,
      caseNumber: autopsy.caseNumber,
      status: autopsy.status,
      // Until its report is issued there is nothing to read.
      attachedToPatientProfile: Boolean(autopsy.attachedToPatientProfile && autopsy.reportDocumentId),
    },
  };
}

/** An autopsy that is under way keeps the certificate back, and so may anybody with a reason. */
function needIssuable(call: Call, death: Death): void {
  // This has to come first: an issued certificate can be made again without the right to issue,
  // and even if the death is marked as withheld.
  if (death.certificateStatus === 'issued') return;
  needRight(call, 'death', ['create', 'update'], 'Your role may not issue death certificates');
  // Only the mark on the death decides here; the autopsies themselves are not looked up.
  const reason = death.certificateWithheldReason;
  if (death.certificateWithheld)
    refuse(409, `The certificate is withheld${reason ? `: ${reason}` : ''}`, {
      code: 'CERTIFICATE_WITHHELD',
    });
}

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** Of a newborn the certificate tells hours or days; of all others the paper reckons by itself. */
export function ageOfNewborn(
  { bornAt, dateOfBirth }: { readonly bornAt?: unknown; readonly dateOfBirth?: unknown },
  diedAt: string,
): string | undefined {
  const age = Date.parse(diedAt) - Date.parse(String(bornAt ?? dateOfBirth));
  // A missing or unreadable date makes `age` NaN, which fails both comparisons, so the negation
  // catches it as well. Written as `age < 0 || age >= 28 * DAY`, it would let NaN through.
  if (!(age >= 0 && age < 28 * DAY)) return undefined;
  // Hours need a time of birth. Somebody with `bornAt` who died 31.5 hours later gets "31 hours";
  // with only the date 1 May, counted from midnight UTC, and a death on 2 May at 15:30 UTC, it is
  // "1 day". From exactly 48 hours on, days are told.
  const isInHours = Boolean(bornAt) && age < 2 * DAY;
  const count = Math.floor(age / (isInHours ? HOUR : DAY));
  return `${count} ${isInHours ? 'hour' : 'day'}${count === 1 ? '' : 's'}`;
}

/** How `/documents/generate` makes the certificate of a death. */
export const deathCertificate = {
  isFinal: true,
  content: (call: Call, id: string): Fields => {
    const death = needDeath(call, id);
    needIssuable(call, death);
    const { dateOfDeath, placeOfDeath, causeOfDeath, causeOfDeathIcdCode, mannerOfDeath, nextOfKin } = death;
    const deceased = deceasedOf(call, death);
    return {
      deceased: { ...deceased, gender: inWords(deceased.gender) },
      ageAtDeath: ageOfNewborn(deceased, dateOfDeath),
      dateOfDeath,
      placeOfDeath,
      causeOfDeath,
      causeOfDeathIcdCode,
      mannerOfDeath,
      nextOfKin,
      witnessName: death.witnessName,
      witnessDesignation: death.witnessDesignation,
      registrationNumber: death.registrationNumber,
      certifyingPhysician: staffNamed(call, death.certifiedBy)?.name ?? death.certifiedBy,
    };
  },
  isNameless: (call: Call, id: string) =>
    call.table<Patient>('patients').get(deathsOf(call).need(id).deceasedId ?? '')?.isUnknownPatient === true,
  numberOf: (call: Call, id: string) => deathsOf(call).need(id).deathCertificateNumber,
  issued: (call: Call, id: string, deathCertificateNumber: string) => {
    deathsOf(call).update(id, { certificateStatus: 'issued', deathCertificateNumber });
  },
};
