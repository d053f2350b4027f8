/*
 * Holds the rules for a referral's papers, apart from any drawing or request: which ones are
 * offered, what their files are called, when the letter may be made without the server, and which
 * rows it then has. The functions keep no state and read only what they are given.
 */
import { asText, isRecord } from '#core/kit/answers';
import { type DateValue, dateOnly, formatDay } from '#core/kit/dates';
import type { Referral } from '../../services/referral';
import { referredPatientOf } from '../../services/referredPatient';
import { dotted } from '../../shared/joinedText';
import { DOCUMENT_NAMES } from '../../vocabulary';

/**
 * With one of these statuses the counter-referral carries the outcome instead of being a blank
 * form.
 */
const OVER = ['completed', 'closed', 'discharged'];

interface DocumentKind {
  kind: string;
  label: string;
  help: string;
}

/** The papers that a referral has; none before it is sent. */
export function referralDocumentKinds(referral: Referral): DocumentKind[] {
  const { status = '', channel, pathway, currentPacketId } = referral;
  if (['draft', 'pending_share_approval'].includes(status)) return [];
  const isOutside = channel === 'external';
  const isOver = OVER.includes(status);
  // The last value of each row says whether it is offered. The history needs both a packet and a
  // referral that is not internal. The reply form is there for external referrals at any stage and
  // for the others once they are over: an accepted external one with a packet has all three, an
  // accepted internal one the letter alone.
  const kinds: [kind: string, help: string, isOffered: boolean][] = [
    [
      'letter',
      isOutside ? 'With the reply slip for the receiving clinician' : 'For printing and filing',
      true,
    ],
    ['history', 'Only what the referral shares', pathway !== 'internal' && Boolean(currentPacketId)],
    [
      'counter-referral',
      isOver ? 'The outcome, for the patient to carry back' : 'Blank reply form',
      isOutside || isOver,
    ],
  ];
  return kinds
    .filter(([, , isOffered]) => isOffered)
    .map(([kind, help]) => ({ kind, label: DOCUMENT_NAMES.label(kind), help }));
}

/** A part of a file name that every system takes. */
export const fileNamePart = (text: string): string => text.replace(/[^A-Za-z0-9_.-]+/g, '_');

/**
 * Kinds that are not listed keep their own name, so a counter-referral file starts with
 * "counter-referral".
 */
const BASES: Readonly<Record<string, string>> = { letter: 'referral-letter', history: 'medical-history' };

/**
 * The patient's copy has its own ending, so that it does not take the name of the ordinary letter.
 */
export function referralDocumentFileName(kind: string, number?: string, copy?: string): string {
  const whose = fileNamePart(number || 'referral');
  return `${BASES[kind] ?? kind}-${whose}${copy === 'patient' ? '-patient-copy' : ''}.pdf`;
}

/**
 * The number comes first, then either form of the id, so that a referral without a number still
 * gets a name of its own.
 */
export const fhirFileName = ({ referralNumber, id, _id }: Referral): string =>
  `referral-${fileNamePart(referralNumber || id || _id || '')}.fhir.json`;

/** A call that never reached the server; a refusal has a status and is no reason to go on without it. */
export function isNetworkFailure(error: unknown): boolean {
  // A status means that the server answered, so an error with status 403 is false whatever its
  // message says.
  if (!isRecord(error) || error.status !== undefined) return false;
  // An error without a message counts as a lost connection. "Failed to fetch" matches, but a
  // message about something else does not, so a fault in the program is not mistaken for being
  // offline.
  return /fetch|network|offline|connection/i.test(asText(error.message) || 'network');
}

/** The lines of a letter that is made without the server. */
export function letterRows(referral: Referral): [label: string, text: string][] {
  const patient = referredPatientOf(referral);
  // Without a snapshot all the readings are undefined and the row drops out below. Blood pressure
  // needs both values: 120 with no lower one is left out.
  const vitals = referral.vitalsSnapshot ?? {};
  const { systolicBP, diastolicBP, heartRate, oxygenSaturation } = vitals;
  const born = dateOnly(patient.dateOfBirth as DateValue);
  // The first date there is: sent, then referred, then created.
  const sent = dateOnly(referral.sentAt || referral.referralDate || referral.createdAt);
  const rows: [string, string][] = [
    [
      'Referral',
      dotted(
        referral.referralNumber,
        sent && formatDay(sent, 'short', ''),
        (referral.priority || 'routine').toUpperCase(),
      ),
    ],
    [
      'Patient',
      dotted(patient.name, patient.mrn || patient.veltoId, born && `born ${formatDay(born, 'short')}`),
    ],
    [
      'From',
      dotted(referral.referredFromFacilityName, referral.referringClinician?.name ?? referral.referrerName),
    ],
    [
      'To',
      dotted(
        referral.referredToFacilityName ||
          referral.externalFacilitySnapshot?.name ||
          referral.referredToFacility,
        referral.referredToDepartmentName || referral.toDepartmentName || referral.referredToDepartment,
      ),
    ],
    ['Reason', asText(referral.reasonForReferral)],
    ['Diagnosis', asText(referral.diagnosis)],
    ['Clinical summary', asText(referral.clinicalSummary)],
    [
      'Vital signs',
      dotted(
        systolicBP && diastolicBP && `BP ${systolicBP}/${diastolicBP} mmHg`,
        heartRate && `HR ${heartRate} a minute`,
        oxygenSaturation && `SpO₂ ${oxygenSaturation}%`,
      ),
    ],
    ['Current medicines', asText(referral.currentMedications)],
    ['Allergies', asText(referral.allergies)],
  ];
  // Rows without text are dropped, so the letter has no empty headings. The first one stays in any
  // case; it has at least the priority, "ROUTINE" if none was given.
  return rows.filter(([label, text]) => label === 'Referral' || text.trim() !== '');
}
