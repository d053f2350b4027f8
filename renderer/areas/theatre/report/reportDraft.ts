/*
 * Turns the records of an operation into the texts of its report. One list of field names yields
 * the types and the empty report, while draftReport fills each field from the booking, the patient
 * and the records it is given. Small helpers drop blanks and repetitions before joining, so a
 * source that is absent leaves an empty text and no stray separators.
 */
import type { Patient } from '#areas/patients/services/patient';
import { formatClock } from '#core/display/dates';
import { facilityClock, wallTimeOf } from '#core/display/facilityTime';
import { formatDay } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import { patientAge } from '#ui/people/patientFacts';
import { birthOnPaper } from '#ui/people/patientIdentity';
import { hasContent } from '../case/operativeNotes';
import { judgedCounts } from '../services/surgicalCounts';
import type { TheatreBooking } from '../services/theatreBooking';
import type {
  AnaesthesiaRecord,
  ChecklistPhaseRecord,
  ImplantRecord,
  OperationPhoto,
  OperativeNote,
  PostOpOrder,
  RecoveryRecord,
  SpecimenRecord,
  SurgicalCount,
} from '../services/theatreRecords';
import { openCounts } from '../shared/caseRules';
import {
  ANAESTHESIA_TECHNIQUES,
  COUNT_PHASES,
  COUNT_TYPES,
  POST_OP_ORDER_TYPES,
  RECOVERY_DESTINATIONS,
} from '../vocabulary';

/** The fields of an operative report, each a text, in the order in which they are read. */
const REPORT_FIELDS = [
  ...(['patientName', 'dob', 'age', 'sex', 'mrn', 'primarySurgeon', 'assistants', 'anaesthetist'] as const),
  ...(['nursing', 'dateOfService', 'timeOfService', 'hospital', 'consent', 'anaesthesiaType'] as const),
  ...(['asaGrade', 'anaesthesiaAgents', 'anaesthesiaNotes', 'preOpDiagnosis', 'postOpDiagnosis'] as const),
  ...(['procedurePerformed', 'indications', 'findings', 'description', 'implants', 'specimens'] as const),
  ...(['bloodLoss', 'fluids', 'complications', 'counts', 'disposition', 'postOpPlan'] as const),
  'surgeonSignature' as const,
];
/**
 * Derived from the list, so a name added there must also be filled in draftReport, or the type
 * check fails.
 */
export type ReportField = (typeof REPORT_FIELDS)[number];
export type OperativeReportFields = Record<ReportField, string>;

/**
 * Serves as the base that withEmpty copies before laying the stored texts over it. Stored keys
 * that are not in the list are dropped there.
 */
const EMPTY_REPORT = Object.fromEntries(REPORT_FIELDS.map(name => [name, ''])) as OperativeReportFields;

/** A stored report may be older and lack fields. */
export const withEmpty = (stored: Readonly<Record<string, string>>): OperativeReportFields => ({
  ...EMPTY_REPORT,
  ...Object.fromEntries(REPORT_FIELDS.flatMap(name => (stored[name] ? [[name, stored[name]]] : []))),
});

/** What was written down of the operation; undefined where it could not be read. */
interface ReportSources {
  booking: TheatreBooking;
  hospital: string;
  /** That of the hospital's clock. */
  zone?: string;
  patient?: Patient;
  notes?: readonly OperativeNote[];
  anaesthesia?: AnaesthesiaRecord | null;
  implants?: readonly ImplantRecord[];
  specimens?: readonly SpecimenRecord[];
  orders?: readonly PostOpOrder[];
  photos?: readonly OperationPhoto[];
  counts?: readonly SurgicalCount[];
  recovery?: RecoveryRecord | null;
  checklist?: readonly ChecklistPhaseRecord[];
}

/**
 * Keeps the first of equal texts, in order, and drops blank ones: 'Sac', 'Sac', ' ', 'No bowel'
 * gives 'Sac', 'No bowel'. Texts are compared exactly, so a difference in case or spacing keeps
 * both.
 */
const distinct = (texts: readonly string[]) => [...new Set(texts.filter(text => text.trim()))];
/**
 * A single text stays without a bullet, and an empty list gives an empty text.
 */
const bullets = (texts: readonly string[]) =>
  texts.length > 1 ? texts.map(text => `• ${text}`).join('\n') : (texts[0] ?? '');
/**
 * Dropping falsy parts first lets callers write a condition in place of a part without leaving a
 * separator behind.
 */
const joined = (parts: readonly (string | false | undefined)[], by: string) => parts.filter(Boolean).join(by);

function consentText({ booking, checklist = [], zone }: ReportSources): string {
  // A sign-in phase that was begun but not completed doesn't count as a confirmation.
  const signIn = checklist.find(each => each.phase === 'sign_in' && each.completedAt);
  const isConfirmed = signIn?.items.some(item => item.key === 'consent_confirmed' && item.checked);
  const at = signIn?.completedAt;
  // The first part is there in either case, so missing consent is stated openly. The confirmation
  // follows after a semicolon only if its item was ticked, and the name and time within it only if
  // they were recorded.
  return joined(
    [
      booking.consentObtained
        ? 'Written consent obtained before theatre'
        : 'Consent not recorded before theatre',
      isConfirmed &&
        `confirmed with the patient at sign-in${signIn!.completedByName && ` by ${signIn!.completedByName}`}${
          at ? ` (${formatDay(wallTimeOf(at, zone)?.day, 'short')} ${facilityClock(at, zone)})` : ''
        }`,
    ],
    '; ',
  );
}

/** One that did not fit stays in the report, with whether it was resolved. */
export function countsText(counts: readonly SurgicalCount[] = [], zone?: string): string {
  // Without counts nothing is claimed. The same holds for counts that could not be read, as
  // undefined becomes the empty list.
  if (counts.length === 0) return '';
  const judged = judgedCounts(counts);
  const typeOf = ({ countType }: SurgicalCount) => COUNT_TYPES.label(countType);
  // A count is wrong if it has a gap or was explicitly marked as not correct; one without a
  // verdict and without a gap passes.
  const wrong = judged.filter(({ count, gap }) => gap || count.isCorrect === false);
  if (wrong.length === 0) return `All counts correct (${distinct(counts.map(typeOf)).join(', ')}).`;
  // Decides only how the sentence ends. Even if nothing is open any more, the wrong counts are
  // still listed before it.
  const open = openCounts(counts, zone);
  const texts = wrong.map(({ count, gap }) =>
    joined([`${typeOf(count)} at ${COUNT_PHASES.label(count.phase)}`, gap], ': '),
  );
  const end = open.length > 0 ? `NOT RESOLVED: ${open.join('; ')}` : 'resolved: the last counts fit';
  return `Discrepancy — ${texts.join('; ')} — ${end}`;
}

/**
 * A side of 'na' is left out. A note with no procedure, side or drain gives an empty text, which
 * draftReport filters away.
 */
const descriptionOf = ({ procedurePerformed, procedurePlanned, laterality, drainDetails }: OperativeNote) =>
  joined(
    [
      procedurePerformed || procedurePlanned,
      laterality && laterality !== 'na' && `(${inCapitals(laterality)})`,
      drainDetails && `— Drain: ${drainDetails}`,
    ],
    ' ',
  );

/**
 * Two joins are nested so that the dash appears only between the name and its details: 'Mesh' with
 * lot '7' and site 'groin' gives 'Mesh — Lot 7, groin'.
 */
const implantText = ({ implantName, manufacturer, lotNumber, bodySite }: ImplantRecord) =>
  joined([implantName, joined([manufacturer, lotNumber && `Lot ${lotNumber}`, bodySite], ', ')], ' — ');

/** The report as far as the records of the operation know it; the surgeon completes it. */
export function draftReport(sources: ReportSources): OperativeReportFields {
  const { booking, patient, anaesthesia, recovery, zone } = sources;
  // Filtered once, before anything is derived, so that empty notes affect neither the blood loss
  // nor the lists of texts.
  const notes = (sources.notes ?? []).filter(hasContent);
  // The actual start wins over the planned one. With neither, date and time both stay empty.
  const begun = booking.actualStartTime || booking.scheduledStart;
  // The largest figure is taken, not the sum. The leading 0 matters if there are no notes, since
  // Math.max without arguments is -Infinity. A result of 0 is later printed as an empty text, so a
  // recorded 0 and no record look the same.
  const bloodLoss = Math.max(0, ...notes.map(note => note.estimatedBloodLoss ?? 0));
  // Several procedures are joined by semicolons; if no note names one, the booking's procedure
  // name stands in.
  const performed = distinct(notes.map(note => note.procedurePerformed));
  // The post-operative diagnosis and the fluids are left blank for the surgeon to write. Specimens
  // from their own records and from the notes are merged by text: 'Sac' in both appears once, but
  // 'Sac (Jar)' beside 'Sac' stays as two lines. An agent without a drug name is dropped even if a
  // dose was recorded.
  return {
    patientName: booking.patientNameSnapshot || patient?.name || '',
    dob: patient ? birthOnPaper(patient, 'short') : '',
    age: patient ? patientAge(patient) : '',
    sex: inCapitals(patient?.gender ?? ''),
    mrn: patient?.mrn || patient?.veltoId || booking.patientId,
    primarySurgeon: booking.surgeonNameSnapshot,
    assistants: booking.assistingSurgeons.map(({ name }) => name).join(', '),
    anaesthetist: booking.anesthetistNameSnapshot,
    nursing: booking.nursingStaff.map(({ name }) => name).join(', '),
    dateOfService: begun && formatDay(wallTimeOf(begun, zone)?.day, 'short'),
    timeOfService: begun && facilityClock(begun, zone),
    hospital: sources.hospital,
    consent: consentText(sources),
    anaesthesiaType: ANAESTHESIA_TECHNIQUES.has(anaesthesia?.technique)
      ? ANAESTHESIA_TECHNIQUES.label(anaesthesia?.technique)
      : inCapitals(anaesthesia?.technique ?? ''),
    asaGrade: anaesthesia?.asaGrade ?? '',
    anaesthesiaAgents: (anaesthesia?.agents ?? [])
      .filter(({ drug }) => drug)
      .map(({ drug, dose, route, time }) => joined([drug, dose, route, time && formatClock(time)], ' · '))
      .join('\n'),
    anaesthesiaNotes: joined([anaesthesia?.preOpAssessment, anaesthesia?.notes], '\n\n'),
    preOpDiagnosis: booking.preOpDiagnosis,
    postOpDiagnosis: '',
    procedurePerformed: performed.join('; ') || booking.procedureNameSnapshot,
    indications: booking.indications,
    findings: bullets(distinct(notes.map(note => note.findings))),
    description: bullets(notes.map(descriptionOf).filter(Boolean)),
    implants: (sources.implants ?? [])
      .filter(({ implantName }) => implantName)
      .map(implantText)
      .join('\n'),
    specimens: distinct([
      ...(sources.specimens ?? []).map(({ specimenType, containerType }) =>
        joined([specimenType, containerType && `(${containerType})`], ' '),
      ),
      ...notes.flatMap(note => note.specimensTaken),
    ]).join('\n'),
    bloodLoss: bloodLoss > 0 ? `${bloodLoss} ml` : '',
    fluids: '',
    complications: distinct(notes.flatMap(note => note.complications)).join(', '),
    counts: countsText(sources.counts, zone),
    disposition: RECOVERY_DESTINATIONS.label(recovery?.postOpDestination),
    // What was called off is no plan.
    postOpPlan: (sources.orders ?? [])
      .filter(order => order.status !== 'cancelled')
      .map(({ orderType, description }) =>
        `${POST_OP_ORDER_TYPES.label(orderType) || 'Order'}: ${description}`.trim(),
      )
      .join('\n'),
    surgeonSignature: booking.surgeonNameSnapshot,
  };
}
