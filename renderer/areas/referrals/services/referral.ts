import type { Fields, Page } from '#core/kit/answers';
import type { HistoryScope, SharedHistorySnapshot } from './historyScope';

/** A file that went along: its storage key, or a record that holds it under one of several names. */
export type ReferralAttachment = string | Fields;

/** Vital signs as they were when the patient was referred. */
export interface ReferralVitals extends Fields {
  systolicBP?: number;
  diastolicBP?: number;
  heartRate?: number;
  temperature?: number;
  temperatureUnit?: string;
  oxygenSaturation?: number;
  respiratoryRate?: number;
  recordedAt?: string;
}

/** A patient sent to another facility or department. No field is certain. */
export interface Referral extends Fields {
  _id?: string;
  id?: string;
  referralNumber?: string;
  patientId?: string;
  patient?: Fields;
  patientName?: string;
  patientMrn?: string;

  referredFromFacility?: string;
  referredFromFacilityName?: string;
  referredToFacility?: string;
  /** An older name of the same. */
  referralToFacility?: string;
  referredToFacilityName?: string;
  /** The outside facility as it was called when the referral was sent. */
  externalFacilitySnapshot?: { name?: string };
  fromDepartmentName?: string;
  toDepartmentName?: string;
  referredToDepartmentId?: string;
  referredToDepartmentName?: string;
  referredToDepartment?: string;
  referredToClinicianId?: string;
  referredToClinicianName?: string;
  /** Who owns it at the receiving side. */
  assignedToUserId?: string;
  assigneeName?: string;
  /** From or to a clinic that keeps its patients to itself: devices keep no copy. */
  confidential?: boolean;
  referringClinician?: { id?: string; name?: string };
  referrerName?: string;
  referredByName?: string;
  referrerRole?: string;
  clinicianName?: string;

  priority?: string;
  /** "emergency_transfer" and others. */
  tag?: string;
  /** "internal", "back_referral", "overseas". */
  pathway?: string;
  /** "external" for a facility where nobody works the referral in this system. */
  channel?: string;
  direction?: string;
  /** Why a level of facilities was skipped. */
  bypassReasonCode?: string;
  bypassNote?: string;
  /** What the patient agreed to, and how. */
  patientConsent?: { history?: boolean; method?: string };
  /** "advice" when the referring clinician asks for advice only. */
  requestType?: string;
  status?: string;
  /** What the signed-in person may do with it now; the server decides. */
  availableActions?: string[];
  openQuestion?: boolean | string;

  reason?: string;
  reasonShort?: string;
  reasonForReferral?: string;
  diagnosis?: string;
  clinicalSummary?: string;
  currentMedications?: string;
  /** As the letter says, which stays as it was sent. */
  allergies?: unknown;
  /** What the sending facility knows by now, and when it was asked. */
  allergiesNow?: unknown;
  allergiesNowAt?: string;
  vitalsSnapshot?: ReferralVitals;

  date?: string;
  referralDate?: string;
  sentAt?: string;
  createdAt?: string;
  scheduledAt?: string;
  /** By whose clock the patient has to be there. */
  scheduledZone?: string;
  arrivedAt?: string;
  slaDueAt?: string;
  outcomeDueAt?: string;
  overdue?: boolean;

  adviceText?: string;
  adviceGivenAt?: string;
  teleconsultLink?: string;
  teleconsultAt?: string;
  attachments?: ReferralAttachment[];
  /** The version of the shared history that went with it. */
  currentPacketId?: string;
}

/** A row of the inbox or outbox. */
export interface ReferralBoxRow extends Referral {
  fromFacilityName?: string;
  toFacilityName?: string;
}

/** How many need attention; a figure that the server leaves out is not zero. */
export type ReferralBoxSummary = Partial<
  Record<
    | 'awaitingTriage'
    | 'overdue'
    | 'infoRequested'
    | 'booked'
    | 'inCare'
    | 'awaitingClose'
    | 'externalOpen'
    | 'externalOverdue',
    number
  >
>;

export interface ReferralBoxPage extends Page<ReferralBoxRow> {
  summary: ReferralBoxSummary;
}

/** What a box shows: everything, a part of the facility, or only the own referrals. */
export interface ReferralBoxQuery {
  scope?: 'facility' | 'department' | 'mine';
  /** "open", "closed", "all", or status codes joined by commas. */
  status?: string;
  page?: number;
  limit?: number;
  priority?: string;
  /** Referral number, patient, hospital number or department. */
  q?: string;
  channel?: 'external' | 'velto';
  pathway?: 'internal';
}

/** A patient on the way in. */
export interface ExpectingReferral extends Fields {
  id?: string;
  etaAt?: string;
  departedAt?: string;
  patientName?: string;
  patientMrn?: string;
  fromFacilityName?: string;
  referralNumber?: string;
  priority?: string;
  triageCategory?: string;
  reason?: string;
  toDepartmentName?: string;
  transportMode?: string;
  escortName?: string;
  escortCadre?: string;
  callAheadContactName?: string;
  callAheadNotes?: string;
  reservedBedId?: string;
  reservedWardName?: string;
  reservedBedNumber?: string;
}

/** One step in the life of a referral. */
export interface ReferralEvent extends Fields {
  action?: string;
  /** The status that it led to, where it changed it. */
  toStatus?: string;
  notes?: string;
  actorName?: string;
  facilityName?: string;
  createdAt?: string;
  metadata?: Fields;
}

/** How an emergency patient travels and what was done before; times are moments. */
export interface ReferralTransfer extends Fields {
  stabilisation?: Record<string, boolean>;
  drugsGiven?: { name?: string; dose?: string; route?: string; at?: string }[];
  etaAt?: string;
  reservedBedId?: string;
  reservedBed?: { wardName?: string; bedNumber?: string };
  arrivedAt?: string;
  conditionOnArrival?: string;
  arrivalNotes?: string;
}

/** A case of treatment abroad; the server moves its stage. */
export interface OverseasCase extends Fields {
  stage?: string;
  stageLabel?: string;
  availableSteps?: string[];
  coordinatorUserId?: string;
  coordinatorName?: string;
  passportReady?: boolean;
  visaStatus?: string;
}

export interface OverseasCaseRow extends Fields {
  id?: string;
  referralId?: string;
  referralNumber?: string;
  sentAt?: string;
  patientName?: string;
  patientMrn?: string;
  destination?: string;
  reason?: string;
  stage?: string;
  priorityCategory?: string;
  fundingSource?: string;
  approvedCost?: number;
  currency?: string;
  travelDate?: string;
  departedAt?: string;
}

/** The reply that goes back to the referring facility. */
export interface CounterReferral extends Fields {
  /** "YYYY-MM-DD", as is `reviewDate`. */
  seenAt?: string;
  reviewDate?: string;
  returnForFollowUp?: boolean;
  authorName?: string;
  /** "manual_entry" when it was typed in from a returned slip. */
  source?: string;
  admissionId?: string;
}

/** The history that went with a referral, or the one that waits for an approval. */
export interface ReferralHistory extends Fields {
  packet?: {
    scope?: HistoryScope;
    version?: number;
    createdAt?: string;
    snapshot?: SharedHistorySnapshot;
    withheldCount?: number;
  };
  requestedScope?: HistoryScope;
  liveShare?: { active?: boolean };
  canChangeScope?: boolean;
  patientId?: string;
}

export interface HistoryPreview extends Fields {
  snapshot?: SharedHistorySnapshot;
  withheldCount?: number;
  /** The referral would wait for an administrator. */
  needsApproval?: boolean;
}

export interface NetworkFacility extends Fields {
  id?: string;
  name?: string;
  isYou?: boolean;
  phone?: string;
  levelLabel?: string;
  tier?: number;
  bedsAvailable?: number;
  bedsTotal?: number;
  /** In per cent. */
  occupancyRate?: number;
  awaitingTriage?: number;
  overdueTriage?: number;
  emergenciesOnTheWay?: number;
  /** In hours. */
  emergencyTriageMedianHours?: number;
  departmentsOpen?: number;
}

export interface HubCapacity {
  countryCode?: string;
  facilities: NetworkFacility[];
}

/** How a facility shares its patients' history. */
export interface ReferralSettings {
  defaultPresets?: Partial<Record<'emergency' | 'back_referral' | 'inter_facility' | 'external', string>>;
  /** The most that a clinician shares without an approval. */
  clinicianCeiling?: string;
  approvalMode?: 'above_ceiling' | 'always' | 'none';
  allowSensitive?: boolean;
  allowOnwardSharing?: boolean;
  autoApproveRecordsRequests?: boolean;
  liveShareDaysAfterClose?: number;
}

interface NamedOption {
  key: string;
  label: string;
}

export interface ReferralSettingsAnswer {
  settings: ReferralSettings;
  options: { sections: NamedOption[]; sensitiveCategories: NamedOption[] };
}
