/*
 * Derives the records that hang on the sample referrals: transfers by ambulance, answers to the
 * referrer, overseas cases and requests to share records. The first three filter the list from
 * referrals() and return objects that carry the referral's own _id, so they can be joined back to
 * it. Transfers and overseas cases also go by position in the filtered list, so the order of
 * referrals() matters here. sharingRequests mixes fixed rows with rows taken from referrals. Times
 * are counted from the clock.
 */
import { type Sample, sampleId } from '../kit/sample';
import { clinic, harbour, hilltop } from './facilities';
import { type Patient, yearsOf } from './patients';
import { referrals, type SampleReferral } from './referrals';

const HOUR = 3_600_000;
/**
 * A negative number lies ahead: ago(-1.2) is 72 minutes from now. ABROAD and ASKED call this while
 * the module loads, so their times stay fixed from then on, whereas referralTransfers counts anew
 * at each call.
 */
const ago = (hours: number) => new Date(Date.now() - hours * HOUR).toISOString();

/** What went along with a few of them; the others' history was not shared. */
export const referralPackets = (): object[] => [];

/**
 * Comparing the facilities drops the emergency within harbour, where both ends are the same. What
 * is left comes from INCOMING: the ruptured spleen, then the severe malaria.
 */
const withPriority = (sample: Sample) =>
  referrals(sample).filter(
    each => each.priority === 'emergency' && each.referredFromFacility !== each.referredToFacility,
  );

export const referralTransfers = (sample: Sample): object[] =>
  withPriority(sample).map((each, index) => {
    // Only the first is still on the way.
    const earlier = index === 0 ? 0 : 40;
    // The moments have to keep their order. The first was called 0.6 and left 0.3 hours ago, is
    // due in 1.2 hours and has no arrivedAt. A later one was called 40.6 and left 40.3 hours ago,
    // was due 39 and arrived 38 hours ago.
    return {
      _id: each._id,
      callAheadContactName: 'Dr Ravu',
      callAheadContactRole: 'Surgeon on call',
      callAheadPhone: '+675 321 0012',
      callAheadAt: ago(earlier + 0.6),
      callAheadOutcome: 'accepted',
      triageCategory: 'Red',
      callAheadNotes: 'Theatre is being prepared',
      stabilisation: { airway: true, ivAccess: true, fluids: true, notesSent: true },
      drugsGiven: [{ name: 'Tranexamic acid', dose: '1 g', route: 'IV', at: ago(earlier + 0.5) }],
      transportMode: 'ambulance',
      vehicle: 'Ambulance 2',
      escortName: 'Cathy Mondo',
      escortCadre: 'Nurse',
      departedAt: ago(earlier + 0.3),
      etaAt: ago(index === 0 ? -1.2 : 39),
      ...(index > 0 && { arrivedAt: ago(38), conditionOnArrival: 'unchanged' }),
    };
  });

/**
 * The laser treatment in OUTSIDE is completed, yet gets no answer here because its channel is
 * external; referralEvents records its outcome instead.
 */
const isDone = ({ status, channel }: SampleReferral) =>
  ['completed', 'closed'].includes(status) && channel !== 'external';

export const counterReferrals = (sample: Sample): object[] =>
  referrals(sample)
    .filter(isDone)
    .map(each => ({
      _id: each._id,
      seenAt: each.createdAt.slice(0, 10),
      findings: 'Seen and examined; the course was without complications.',
      finalDiagnosis: String(each.diagnosis ?? each.reasonShort),
      treatment: 'Treated as planned. Discharged in good condition.',
      followUpPlan: 'Review at the referring facility in two weeks.',
      instructionsForReferrer: 'Check the wound and the blood count.',
      authorName: each.assigneeName ?? 'Daniel Okuk',
      source: 'system',
    }));

/**
 * Joined by position to the overseas referrals, which come in the order of OUTSIDE, so a row
 * inserted in either list shifts the later cases.
 */
const ABROAD: object[] = [
  {
    stage: 'coordination',
    committeeDecision: 'approve',
    committeeDecidedAt: ago(24 * 6),
    priorityCategory: 'urgent',
    fundingSource: 'government',
    estimatedCost: 42_000,
    approvedCost: 40_000,
    currency: 'AUD',
  },
  {
    stage: 'abroad',
    committeeDecision: 'approve',
    committeeDecidedAt: ago(24 * 40),
    priorityCategory: 'life-saving',
    fundingSource: 'insurance',
    approvedCost: 61_500,
    currency: 'AUD',
    coordinatorName: 'Daniel Okuk',
    passportReady: true,
    visaStatus: 'granted',
    escortName: 'A sister of the patient',
    travelDate: ago(24 * 20),
    departedAt: ago(24 * 20),
  },
  { stage: 'committee' },
];

/**
 * Spreading ABROAD[index] past its end adds nothing: a fourth overseas referral would still get
 * its destination, but no stage.
 */
export const overseasCases = (sample: Sample): object[] =>
  referrals(sample)
    .filter(each => each.pathway === 'overseas')
    .map((each, index) => ({
      _id: each._id,
      destination: each.referredToFacilityName,
      destinationCountry: each.destinationCountry,
      ...ABROAD[index],
    }));

/** One facility asking another for somebody's records. */
export interface StoredSharing {
  _id: string;
  patientId: string;
  sourceFacilityId: string;
  requestingFacilityId: string;
  /** Who asked; nobody where it came with a referral. */
  requestedById?: string;
  viaFacilityId?: string;
  route: string;
  stage?: string;
  status: string;
  requestedAt: string;
  /**
   * Kept apart from status: the last row of ASKED is still 'approved' although this moment lies
   * 300 hours back, so readers have to compare the time as well.
   */
  expiresAt?: string;
  requestedScope?: { preset: string; sections?: string[] };
  [more: string]: unknown;
}

/**
 * hours counts back to the moment of asking. more is spread last over the row, so it can replace
 * fields set before it.
 */
type Asked = [status: string, route: string, reason: string, hours: number, more?: Partial<StoredSharing>];

const ASKED: Asked[] = [
  [
    'requested',
    'direct',
    'Planned operation, earlier results needed',
    5,
    { requestedScope: { preset: 'recent' } },
  ],
  [
    'requested',
    'direct',
    'Burns seen again today',
    9,
    { requestedScope: { preset: 'episode', sections: ['body_maps'] } },
  ],
  [
    'emergency',
    'break_glass',
    'Unconscious, medicines unknown',
    12,
    { isEmergency: true, expiresAt: ago(-60) },
  ],
  ['approved', 'direct', 'Follow-up near the patient’s home', 90, { expiresAt: ago(-400) }],
  ['denied', 'direct', 'General interest', 200],
  ['approved', 'direct', 'Pregnancy care', 1_200, { expiresAt: ago(300) }],
];

export function sharingRequests(sample: Sample): StoredSharing[] {
  const patients = sample
    .rows<Patient>('ehr/patients')
    .filter(each => each.facilityId === harbour._id && !each.isDeceased && yearsOf(each) > 16);
  const rows: StoredSharing[] = ASKED.flatMap(([status, route, reason, hours, more], index) => {
    // Starts at the 81st adult, clear of outside(), which takes indexes 60 to 65 of the same
    // filtered list. With too few patients the later entries of ASKED are skipped.
    const patient = patients[80 + index];
    if (!patient) return [];
    const _id = sampleId('data sharing', index);
    return {
      _id,
      id: _id,
      patientId: patient._id,
      sourceFacilityId: harbour._id,
      requestingFacilityId: hilltop._id,
      requestedByName: 'Paul Gande',
      requesterRole: 'doctor',
      route,
      reason,
      status,
      requestedAt: ago(hours),
      createdAt: ago(hours),
      ...more,
    };
  });
  // The receiving facility is the one that asks, and the status is approved from the start. Stays
  // and internal referrals carry no scope, outside ones no receiving facility, and one awaiting
  // approval no sentAt, so these drop out.
  const shared = referrals(sample)
    .filter(each => each.sentAt && each.requestedScope && each.referredToFacility)
    .filter(each => !String(each.referralNumber).startsWith('REF-3'))
    .map(each => ({
      _id: sampleId('data sharing', each._id),
      id: sampleId('data sharing', each._id),
      patientId: each.patientId,
      sourceFacilityId: each.referredFromFacility,
      requestingFacilityId: each.referredToFacility!,
      route: 'referral',
      referralId: each._id,
      reason: String(each.reasonShort),
      requestedScope: each.requestedScope as StoredSharing['requestedScope'],
      status: 'approved',
      requestedAt: each.sentAt!,
      createdAt: each.sentAt!,
    }));
  rows.push(...shared);
  const [via] = sample.rows<Patient>('ehr/patients').filter(each => each.facilityId === hilltop._id);
  if (!via) return rows;
  const _id = sampleId('data sharing', 'via');
  // Three parties take part: hilltop holds the records, clinic asks for them, and harbour stands
  // between the two.
  const passed = {
    _id,
    id: _id,
    patientId: via._id,
    sourceFacilityId: hilltop._id,
    requestingFacilityId: clinic._id,
    viaFacilityId: harbour._id,
    requestedByName: 'Joan Tau',
    requesterRole: 'doctor',
    route: 'via_referrer',
    stage: 'at_via',
    reason: 'The patient was referred to us by you',
    status: 'requested',
    requestedScope: { preset: 'episode' },
    requestedAt: ago(20),
    createdAt: ago(20),
  };
  return [...rows, passed];
}
