import { type CausesOfDeath, readCauses } from '#core/clinical/causeOfDeath';
import { ageText, statedAge } from '#core/display/ages';
import { counted } from '#core/display/counts';
import { getUserDisplayName, patientNumber } from '#core/display/names';
import { asText, type Fields, firstOf, idOf, inside, isRecord } from '#core/kit/answers';
import { type DateValue, parseMoment, toIsoDay } from '#core/kit/dates';
import { code, flag, many, type RecordBy, recordReader, reference, text } from '#core/kit/records';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
/** Whoever dies before this many days is a newborn. */
const NEONATAL_DAYS = 28;

const patientIn = (record: Fields): Fields => [record.deceased, record.patient].find(isRecord) ?? {};
const momentOf = text('dateOfDeath', 'createdAt');
const bornIn = (record: Fields): string => {
  const patient = patientIn(record);
  return text('bornAt', 'dateOfBirth', 'dob')(patient) || text('dateOfBirth', 'dob')(record);
};

/** The time that somebody lived, where both ends are known. */
function lifetimeOf(record: Fields): number | undefined {
  const [born, died] = [parseMoment(bornIn(record)), parseMoment(momentOf(record))];
  if (!born || !died) return undefined;
  // A death at an unknown time is sent as that of midnight, when a newborn was not born yet.
  if (died < born) return toIsoDay(died) === toIsoDay(born) ? 0 : undefined;
  return died.getTime() - born.getTime();
}

function isNeonatal(record: Fields): boolean {
  const lived = lifetimeOf(record);
  return (
    code('deceasedType', 'type')(record) === 'neonatal' ||
    (lived !== undefined && Math.floor(lived / DAY) < NEONATAL_DAYS)
  );
}

/** At the death, whatever the record of the patient has stated since. Newborns are counted in hours and days. */
function ageAtDeath(record: Fields): string {
  const lived = lifetimeOf(record);
  if (lived !== undefined && isNeonatal(record)) {
    const hours = Math.floor(lived / HOUR);
    return hours < 24 ? counted(hours, 'hr') : counted(Math.floor(lived / DAY), 'day');
  }
  const died = parseMoment(momentOf(record));
  return (
    ageText(bornIn(record) as DateValue, died) || statedAge(firstOf(patientIn(record).age, record.age)) || ''
  );
}

export interface NextOfKin {
  name: string;
  relation: string;
  phone: string;
}
const kinOf = (record: Fields): NextOfKin => ({
  name: text('name', 'fullName')(record),
  relation: text('relation', 'relationship')(record),
  phone: text('phone', 'phoneNumber')(record),
});

/** What the record of a death tells of the autopsy; the case itself tells more. */
export interface AutopsyOfDeath {
  id: string;
  status: string;
  caseNumber: string;
  /** Whoever reads the patient's record may read its report. */
  isAttached: boolean;
}

function autopsyIn({ latestAutopsy }: Fields): AutopsyOfDeath | undefined {
  if (!isRecord(latestAutopsy)) return undefined;
  const status = code('status')(latestAutopsy) || 'pending';
  return {
    id: idOf(latestAutopsy),
    status,
    caseNumber: text('caseNumber')(latestAutopsy),
    isAttached: flag('attachedToPatientProfile')(latestAutopsy),
  };
}

const bayText = ({ morgueBay }: Fields): string =>
  isRecord(morgueBay) ? text('bayNumber', 'name', 'label')(morgueBay) : asText(morgueBay).trim();

/** A death as registers and its own page read it. */
export const toDeceasedListRow = recordReader(
  'death',
  {
    registrationNumber: text('registrationNumber', 'deathRegistrationNumber'),
    /** The patient's own record; empty where nobody has one. */
    patientId: (record): string =>
      idOf(patientIn(record)) || reference('deceasedId', 'deceased', 'patientId', 'patient')(record),
    /** As far as the record of the death has it. */
    patient: (record): Fields => ({
      ...patientIn(record),
      deceasedDate: firstOf(patientIn(record).deceasedDate, record.dateOfDeath),
      isDeceased: true,
    }),
    name: (record): string =>
      getUserDisplayName(patientIn(record)) || text('deceasedName', 'name')(record) || 'Unknown',
    number: (record): string =>
      patientNumber(patientIn(record)) ||
      text('veltoPatientId')(patientIn(record)) ||
      patientNumber({ mrn: record.mrn, veltoId: record.veltoId }),
    gender: (record): string => text('gender', 'sex')(patientIn(record)) || text('gender')(record),
    dateOfBirth: bornIn,
    age: ageAtDeath,
    isNeonatal,
    type: (record): string =>
      text('type', 'admissionType', 'encounterType')(record) ||
      text('encounterType', 'patientType')(patientIn(record)),
    ward: (record): string =>
      text('ward', 'wardName')(patientIn(record)) || text('ward', 'wardName', 'placeOfDeath')(record),
    place: text('placeOfDeath', 'bodyLocation'),
    diedAt: momentOf,
    /** When the death was registered. */
    registeredAt: text('createdAt', '_createdAt'),
    causeText: text('causeOfDeath'),
    causes: (record): CausesOfDeath => readCauses(record.causeOfDeath),
    icdCode: text('causeOfDeathIcdCode'),
    manner: text('mannerOfDeath'),
    /** An account, a name or both: `formatCertifierName` makes a name of it. */
    certifiedBy: (record): unknown =>
      firstOf(record.certifiedByName, record.certifiedBy, record.pronouncingDoctor),
    clinicalNotes: text('clinicalNotes'),
    witnessName: text('witnessName'),
    witnessDesignation: text('witnessDesignation'),
    nextOfKin: many(kinOf, 'nextOfKin'),

    isReleased: (record): boolean => /^released$/i.test(asText(record.bodyStatus).trim()),
    releasedTo: text('releasedTo'),
    releasedAt: text('releasedAt', 'bodyReleasedAt'),
    morgueBay: bayText,
    morgueBayId: reference('morgueBayId', 'morgueBay.id', 'morgueBay._id'),

    isIssued: (record): boolean =>
      code('certificateStatus')(record) === 'issued' || text('deathCertificateNumber')(record) !== '',
    certificateNumber: text('deathCertificateNumber', 'certificateNumber', 'documentNumber'),
    isWithheld: flag('certificateWithheld'),
    withheldReason: text('certificateWithheldReason'),
    autopsy: autopsyIn,

    address: (record): string => {
      const { address = inside(patientIn(record)).address } = record;
      if (!isRecord(address)) return asText(address) || text('village')(patientIn(record));
      const parts = [address.line1, address.street, address.city, address.state, address.country];
      return parts.map(asText).filter(Boolean).join(', ');
    },
    nationality: (record): string => text('nationality')(record) || text('nationality')(patientIn(record)),
    picture: (record): string => text('profilePhoto', 'avatar', 'profilePicture', 'photo')(patientIn(record)),
    /** The record as it came. */
    raw: (record): Fields => record,
  },
  'deaths',
  'records',
);

export interface DeceasedListRow extends RecordBy<typeof toDeceasedListRow> {
  /** Registered or changed on this device, and not sent yet. */
  _isLocal?: boolean;
  /** The server would not have it. */
  _syncFailed?: boolean;
  _syncError?: string;
}

/** Somebody who has died here and stands in no register yet. */
export const pendingDeathOf = recordReader(
  'patient',
  {
    patient: (record): Fields => (isRecord(record.patient) ? record.patient : record),
    patientId: (record): string =>
      idOf(inside(record.patient)) || reference('patientId', 'deceasedId', '_id', 'id')(record),
    name: (record): string =>
      getUserDisplayName(inside(record.patient)) || getUserDisplayName(record) || text('patientName')(record),
    diedAt: text('deceasedDate', 'dateOfDeath', 'diedAt', 'patient.deceasedDate'),
    ward: text('ward', 'wardName', 'placeOfDeath', 'place'),
    /** "ward", "emergency", "theatre" … */
    source: code('source'),
  },
  'pending',
  'patients',
);
export type PendingDeath = RecordBy<typeof pendingDeathOf>;
