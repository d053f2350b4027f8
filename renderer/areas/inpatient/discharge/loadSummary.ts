import { nameOnPaper } from '#areas/patients/services/nameOnPaper';
import { type Patient, patientOf } from '#areas/patients/services/patient';
import { patientService } from '#areas/patients/services/patientService';
import {
  type MedicationOrder,
  medicationOrdersService,
} from '#areas/pharmacy/services/medicationOrdersService';
import { loadRosterZone } from '#areas/staff/services/useRosterClock';
import {
  operatingTheatresService,
  type TheatreBooking,
} from '#areas/theatre/services/operatingTheatresService';
import { allergyState, everyAllergy } from '#core/clinical/allergyState';
import { getUserDisplayName } from '#core/display/names';
import { statusOf } from '#core/http/ApiError';
import { asText, recordOf } from '#core/kit/answers';
import { getCurrentUser, getFacilityName } from '#core/session/sessionStore';
import { inpatientAdmissionsService, type PublishedSummary } from '../services/inpatientAdmissionsService';
import { type Stay, stayOf } from '../services/stay';
import type { DischargeSummaryEditorProps } from '../shared/dischargeTypes';
import {
  buildSummary,
  type DischargeSummaryReport,
  endedInDeath,
  leftOnTheWard,
  leftPaused,
  medicationLines,
  reportOf,
  takenHome,
} from './summaryReport';

export interface LoadedSummary {
  report: DischargeSummaryReport;
  published?: Pick<PublishedSummary, 'publishedAt' | 'publishedByName'>;
  /** Whether one was published could not be found out: publishing might replace it. */
  isUnsure: boolean;
  /** What could not be loaded and is for the doctor to write. */
  missing: string[];
  patient: Patient;
  patientId: string;
  /** Medicines of the ward that were not filled in. */
  leftOut: string[];
  /** Medicines of before that nobody has decided on. */
  paused: string[];
  /** Those that go on, as they are ordered; of a published one nobody has asked. */
  ordered?: string;
  /** The orders behind these lines. */
  takenHome: readonly MedicationOrder[];
  /** What the patient was told at the discharge; the doctor puts it where it belongs. */
  followUp: string;
  /** They died in this stay: nobody goes home, or comes again. */
  isOfDeath: boolean;
  /** They are still in the ward: what is published now speaks of a discharge to come. */
  isStillHere: boolean;
}

/** Some answers name whoever discharged only by number: the attending doctor must not stand there as having signed. */
function withDischarger(stay: Stay): Stay {
  const user = getCurrentUser();
  const isOwn = Boolean(user?.id) && stay.dischargingDoctorId === user?.id;
  return stay.dischargingDoctor || !isOwn ? stay : { ...stay, dischargingDoctor: getUserDisplayName(user) };
}

type Asked = Pick<DischargeSummaryEditorProps, 'admissionId' | 'admission' | 'patientId'>;

/** The published summary of a stay, or a new one filled in with what is on record. */
export async function loadSummary({
  admissionId,
  admission: row,
  patientId: given,
}: Asked): Promise<LoadedSummary> {
  const rowPatient = row?.patient ?? {};
  const patientId = given || row?.patientId || '';
  const stored = await inpatientAdmissionsService.getDischargeSummary(admissionId).catch((error: unknown) =>
    // There is none only where the server says so.
    statusOf(error) === 404 ? { published: false as const } : undefined,
  );
  if (stored?.published && stored.fields) {
    const { publishedAt, publishedByName } = stored;
    const written = reportOf(stored.fields);
    const [patientName, stay] = await Promise.all([
      nameOnPaper(written.patientName, patientId),
      inpatientAdmissionsService.getById(admissionId).catch(() => row),
    ]);
    const report = { ...written, patientName };
    const patient = patientOf({ name: report.patientName, mrn: report.mrn, ...rowPatient });
    const isOfDeath = stay !== undefined && endedInDeath(stay, stay.patient);
    const published = { publishedAt, publishedByName };
    const rest = { missing: [], leftOut: [], paused: [], takenHome: [], followUp: '', isStillHere: false };
    return { report, published, isUnsure: false, ...rest, isOfDeath, patient, patientId };
  }

  const missing: string[] = [];
  const orElse =
    <T>(nothing: T, what: string) =>
    (): T => {
      missing.push(what);
      return nothing;
    };
  const [admission, patient, medications, bookings, vitals, allergies, zone] = await Promise.all([
    inpatientAdmissionsService.getById(admissionId).catch(orElse(row ?? stayOf({}), 'the admission')),
    patientId ? patientService.getById(patientId).catch(orElse(undefined, 'the patient')) : undefined,
    patientId
      ? medicationOrdersService
          .getByPatient(patientId, { _noMerge: true })
          .catch(orElse<MedicationOrder[]>([], 'the medicines'))
      : [],
    patientId
      ? operatingTheatresService
          .getBookingsPaged({ patientId, limit: 50 })
          .then(({ rows }) => rows)
          .catch(orElse<TheatreBooking[]>([], 'the operations'))
      : [],
    patientId
      ? patientService.getLatestVitals(patientId).catch(orElse(undefined, 'the vital signs'))
      : undefined,
    patientId ? patientService.getAllergies(patientId).catch(orElse(null, 'the allergies')) : null,
    loadRosterZone().catch(() => undefined),
  ]);
  const known = patient ?? patientOf({ ...rowPatient, ...admission.patient });
  const clinical = recordOf(vitals, 'clinicalSummary') ?? {};
  const report = buildSummary({
    admission: withDischarger(admission),
    patient: known,
    patientId,
    hospital: asText(getFacilityName()),
    medications,
    bookings,
    zone,
    vitals: clinical.latestVitals ?? clinical,
    allergies: everyAllergy(
      allergyState({
        entries: allergies,
        listed: known.allergies,
        beside: patient?.allergiesBeside ?? null,
      }),
    ),
  });
  const hasLeft = Boolean(admission.dischargeDate) || /discharged|completed|deceased/i.test(admission.status);
  return {
    report,
    missing,
    patientId,
    patient: known,
    isUnsure: stored === undefined,
    leftOut: leftOnTheWard(medications),
    paused: leftPaused(medications),
    ordered: medicationLines(medications),
    takenHome: takenHome(medications),
    followUp: admission.followUpInstructions.trim(),
    isOfDeath: endedInDeath(admission, known),
    isStillHere: Boolean(admission._id) && !hasLeft,
  };
}
