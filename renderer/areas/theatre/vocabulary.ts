import { vocabulary } from '#ui/badges/vocabulary';
import type { TheatreMoment } from './services/theatreBooking';

/** The states of a booking. */
export const BOOKING_STATES = vocabulary({
  requested: ['Requested'],
  under_review: ['Under Review'],
  scheduled: ['Scheduled'],
  confirmed: ['Confirmed'],
  in_progress: ['In Progress'],
  completed: ['Completed'],
  cancelled: ['Cancelled'],
  postponed: ['Postponed', 'neutral'],
  aborted: ['Aborted'],
});

/** The button that brings a booking into a state. */
export const STATUS_ACTION_LABELS: Readonly<Record<string, string>> = {
  confirmed: 'Confirm',
  in_progress: 'Start Surgery',
  completed: 'Mark Completed',
  aborted: 'Abort Surgery',
  scheduled: 'Reschedule to List',
};

export const BOOKING_URGENCIES = vocabulary({
  routine: ['Routine'],
  urgent: ['Urgent', 'urgent'],
  emergent: ['Emergent', 'critical'],
});

/** What keeps a patient out of theatre. */
export const BOOKING_BLOCKERS = vocabulary({
  consent: ['No consent', 'warning'],
  pre_op: ['Pre-op checks open', 'warning'],
  blood: ['Blood not ready', 'warning'],
  bed: ['No bed after surgery', 'warning'],
  staff: ['Staff missing', 'warning'],
  equipment: ['Equipment missing', 'warning'],
});

export const THEATRE_CATEGORIES = vocabulary({
  emergency: ['Emergency', 'neutral'],
  general: ['General', 'neutral'],
  orthopaedic: ['Orthopaedic', 'neutral'],
  obstetric: ['Obstetric', 'neutral'],
  eye: ['Eye', 'neutral'],
  ent: ['ENT', 'neutral'],
  other: ['Other', 'neutral'],
});

/** The parts of a board, in the order in which they stand there. */
export const BOARD_SECTIONS = ['Emergency', 'General', 'Specialized'] as const;
export type BoardSection = (typeof BOARD_SECTIONS)[number];

export function sectionOf(category: string): BoardSection {
  if (category === 'emergency') return 'Emergency';
  return category === 'general' || category === '' ? 'General' : 'Specialized';
}

/** Whether a theatre can be booked at all. */
export const THEATRE_STATUSES = vocabulary({
  active: ['Active', 'good'],
  maintenance: ['Maintenance'],
  closed: ['Closed'],
});

/** What goes on in a theatre at the moment. */
export const BOARD_STATUSES = vocabulary({
  occupied: ['In Progress', 'info'],
  idle: ['Idle', 'good'],
  waiting_for_next_patient: ['Ready'],
  maintenance: ['Turnover', 'warning'],
  closed: ['Closed', 'neutral'],
});

/** The moments of an operation, in their order: each can be recorded once the one before it is. */
export const PERIOPERATIVE_TIMES: readonly { key: TheatreMoment; label: string }[] = [
  { key: 'sentForTime', label: 'Sent for' },
  { key: 'inTheatreTime', label: 'In theatre' },
  { key: 'anaesthesiaStartTime', label: 'Anaesthesia start' },
  { key: 'incisionTime', label: 'Knife to skin' },
  { key: 'closureTime', label: 'Skin closed' },
  { key: 'outOfTheatreTime', label: 'Out of theatre' },
];

export const SURGICAL_OUTCOMES = vocabulary({
  successful: ['Successful', 'good'],
  converted: ['Converted (e.g. lap → open)', 'neutral'],
  abandoned: ['Abandoned', 'warning'],
  death_on_table: ['Death on table', 'critical'],
});

/** Where whoever asked for a theatre would have the patient go afterwards. */
export const POST_OP_BED_PREFERENCES = vocabulary({
  none: ['No preference'],
  recovery: ['Recovery (PACU)'],
  ward: ['General ward'],
  hdu: ['HDU'],
  icu: ['ICU'],
});

export const BOOKING_CANCEL_REASONS = vocabulary({
  patient_unfit: ['Patient unfit for surgery'],
  patient_declined: ['Patient declined'],
  no_bed: ['No bed available'],
  no_blood: ['No blood products available'],
  no_staff: ['Insufficient staff'],
  equipment_failure: ['Equipment failure'],
  list_overrun: ['List overrun / no time'],
  surgeon_unavailable: ['Surgeon unavailable'],
  emergency_bumped: ['Bumped by emergency case'],
  administrative: ['Administrative'],
  other: ['Other'],
});

export const BOOKING_CANCEL_SOURCES = vocabulary({
  patient: ['Patient'],
  surgeon: ['Surgeon'],
  anaesthetist: ['Anaesthetist'],
  facility: ['Facility / Admin'],
});

export const ANAESTHESIA_TECHNIQUES = vocabulary({
  general: ['General'],
  regional: ['Regional'],
  local: ['Local'],
  sedation: ['Sedation'],
  combined: ['Combined'],
});

export const ASA_GRADES = ['I', 'II', 'III', 'IV', 'V', 'VI'] as const;

export const COUNT_PHASES = vocabulary({
  time_out: ['Time Out'],
  sign_out: ['Sign Out'],
  additional: ['Additional'],
});

export const COUNT_TYPES = vocabulary({
  swab: ['Swab'],
  instrument: ['Instrument'],
  needle: ['Needle'],
  sharp: ['Sharp'],
});

export const LATERALITY_OPTIONS = vocabulary({
  left: ['Left'],
  right: ['Right'],
  bilateral: ['Bilateral'],
  na: ['Na'],
});

export const POST_OP_ORDER_TYPES = vocabulary({
  analgesia: ['Analgesia'],
  antibiotic: ['Antibiotic'],
  fluid: ['Fluid'],
  monitoring: ['Monitoring'],
  diet: ['Diet'],
  activity: ['Activity'],
  wound_care: ['Wound Care'],
  followup: ['Followup'],
  other: ['Other'],
});

export const POST_OP_ORDER_STATES = vocabulary({
  pending: ['Pending'],
  completed: ['Completed'],
  complete: ['Complete'],
  cancelled: ['Cancelled'],
});

/** A specimen only moves on. */
export const SPECIMEN_STATUS_CHAIN = vocabulary({
  labelled: ['Labelled', 'warning'],
  dispatched: ['Dispatched', 'info'],
  received: ['Received', 'info'],
  processed: ['Processed', 'neutral'],
});

export const RECOVERY_DESTINATIONS = vocabulary({
  SAME_BED: ['SAME BED'],
  RECOVERY: ['RECOVERY'],
  ICU: ['ICU'],
  HDU: ['HDU'],
  WARD: ['WARD'],
});

export const NAUSEA_LEVELS = vocabulary({
  none: ['None'],
  mild: ['Mild'],
  moderate: ['Moderate'],
  severe: ['Severe'],
});

export const CONSCIOUSNESS_LEVELS = vocabulary({
  alert: ['Alert'],
  voice: ['Voice'],
  pain: ['Pain'],
  unresponsive: ['Unresponsive'],
});

/** What a nurse does in theatre. */
export const THEATRE_TEAM_ROLES = vocabulary({
  scrub: ['Scrub'],
  circulating: ['Circulating'],
  anaesthetic: ['Anaesthetic'],
  recovery: ['Recovery / PACU'],
  coordinator: ['Coordinator'],
});

/** The team of a booking as the server sums it up, in the order in which it is read. */
export const BOOKING_TEAM_ROLES = vocabulary({
  surgeon: ['Surgeon'],
  assistant: ['Assistant'],
  anaesthetist: ['Anaesthetic'],
  scrub: ['Scrub'],
  circulating: ['Circulating'],
  anaesthetic: ['Anaesthetic nurse'],
  recovery: ['Recovery / PACU'],
  coordinator: ['Coordinator'],
  nurse: ['Nurse'],
});

/** Whom a request for a theatre may ask for by number. */
export const THEATRE_TEAM_COUNT_ROLES = vocabulary({
  surgeon: ['surgeon'],
  assistant: ['assistant'],
  anaesthetist: ['anaesthetist'],
  scrub: ['scrub nurse'],
  circulating: ['circulating nurse'],
  anaesthetic: ['anaesthetic nurse'],
  recovery: ['recovery nurse'],
  // Clinics ask in the plural.
  surgeons: ['surgeon'],
  anaesthetists: ['anaesthetist'],
  scrubNurses: ['scrub nurse'],
  runners: ['runner'],
});

/** The three pauses of the surgical safety checklist. */
export const CHECKLIST_PHASES = vocabulary({
  sign_in: ['Sign In', 'blue'],
  time_out: ['Time Out', 'yellow'],
  sign_out: ['Sign Out', 'teal'],
});
