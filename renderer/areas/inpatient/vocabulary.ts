import { asText } from '#core/kit/answers';
import { vocabulary } from '#ui/badges/vocabulary';

/** How a stay ended. */
export const dischargeOutcome = vocabulary({
  discharged: ['Discharged'],
  died: ['Died', 'neutral'],
  absconded: ['Absconded', 'warning'],
  lhaor: ['LHAOR (left hospital at own risk)', 'warning'],
  referred: ['Referred to another facility', 'info'],
  repatriation: ['Repatriation', 'info'],
  ward_transfer: ['Inter-departmental ward transfer', 'info'],
  unknown: ['Unknown'],
});

export const DISCHARGE_OUTCOMES = dischargeOutcome.options;
/** An outcome of the list that ends no stay: whoever chooses it moves somebody. */
export const WARD_TRANSFER = 'ward_transfer';
export const DEFAULT_DISCHARGE_OUTCOME = 'discharged';

/** Older records and screens still hold these words. */
const LEGACY_DISCHARGE_OUTCOMES: Record<string, string> = {
  regular: 'discharged',
  against_medical_advice: 'lhaor',
  transfer: 'referred',
  death: 'died',
  deceased: 'died',
};

/** The outcome that is sent; nothing for a word that no server knows. */
export function normalizeDischargeOutcome(value: unknown): string | undefined {
  const word = asText(value);
  if (dischargeOutcome.has(word)) return word;
  return Object.hasOwn(LEGACY_DISCHARGE_OUTCOMES, word) ? LEGACY_DISCHARGE_OUTCOMES[word] : undefined;
}

/** What a bed's tile says at a glance, in the order of the legend. */
export const bedTone = vocabulary({
  critical: ['Critical'],
  warning: ['Warning'],
  stable: ['Stable'],
  available: ['Available'],
  cleaning: ['Cleaning', 'neutral'],
  maintenance: ['Maintenance'],
  reserved: ['Reserved'],
  in_theatre: ['In Theatre', 'info'],
  blocked: ['Blocked'],
});
export type BedTone = (typeof bedTone.codes)[number];

/** The states of a bed. The server owns them: a screen asks for a change and shows what came of it. */
export const BED_STATUSES = {
  available: { label: 'Available', tone: 'available', counter: 'availableBeds', color: '#22C55E' },
  occupied: { label: 'Occupied', tone: 'stable', counter: 'occupiedBeds', color: '#4599F6' },
  cleaning: { label: 'Cleaning', tone: 'cleaning', counter: 'cleaningBeds', color: '#F59E0B' },
  maintenance: { label: 'Maintenance', tone: 'maintenance', counter: 'maintenanceBeds', color: '#94A3B8' },
  reserved: { label: 'Reserved', tone: 'reserved', counter: 'reservedBeds', color: '#8B5CF6' },
  blocked: { label: 'Blocked', tone: 'blocked', counter: 'blockedBeds', color: '#EF4444' },
  pending_discharge: {
    label: 'Pending Discharge',
    tone: 'stable',
    counter: 'pendingDischargeBeds',
    color: '#F97316',
  },
  patient_departed: {
    label: 'Patient Departed',
    tone: 'cleaning',
    counter: 'pendingDischargeBeds',
    color: '#F59E0B',
  },
} as const satisfies Record<string, { label: string; tone: BedTone; counter: string; color: string }>;
export type BedStatus = keyof typeof BED_STATUSES;
export type BedCounter = (typeof BED_STATUSES)[BedStatus]['counter'];

/** States that only admission, transfer and discharge lead out of. */
export const PROTECTED_BED_STATUSES: readonly string[] = [
  'occupied',
  'pending_discharge',
  'patient_departed',
] satisfies BedStatus[];
/** States between which people move a bed by hand. */
export const MANUAL_BED_STATUSES = [
  'available',
  'maintenance',
  'cleaning',
  'reserved',
  'blocked',
] as const satisfies readonly BedStatus[];

const plain = (status: unknown) => asText(status).toLowerCase().replace(/[-_]/g, '');
const byPlainWord = new Map(Object.keys(BED_STATUSES).map(key => [plain(key), key as BedStatus]));

/** "Pending-Discharge" and "PENDING_DISCHARGE" are one state; an unknown one stays as it came. */
export const bedStatusOf = (status: unknown): string => byPlainWord.get(plain(status)) ?? asText(status);

export function bedStatusLabel(status: unknown): string {
  const known = BED_STATUSES[bedStatusOf(status) as BedStatus];
  const words = asText(status).replace(/[-_]/g, ' ');
  return known?.label ?? (words ? words[0]!.toUpperCase() + words.slice(1) : 'Unknown');
}

/** How somebody in a bed is. */
export const patientCondition = vocabulary({
  stable: ['Stable'],
  warning: ['Warning'],
  critical: ['Critical'],
});

interface BedStream {
  label: string;
  /** On tiles and the board on the wall. */
  short: string;
  color: string;
}

/** Where in the emergency department a bed stands. */
export const BED_STREAMS = {
  triage: { label: 'Triage', short: 'Triage', color: '#6B7280' },
  ucc_outside: { label: 'UCC Outside', short: 'UCC Out', color: '#059669' },
  ucc_inside: { label: 'UCC Inside', short: 'UCC In', color: '#2563EB' },
  resuscitation_bay: { label: 'Resuscitation Bay', short: 'Resus', color: '#DC2626' },
  acute_bay: { label: 'Acute Bay', short: 'Acute', color: '#EA580C' },
  sub_acute_bay: { label: 'Sub-Acute Bay', short: 'Sub-Acute', color: '#CA8A04' },
} as const satisfies Record<string, BedStream>;

export function bedStreamOf(stream: unknown): BedStream | undefined {
  const key = asText(stream);
  if (!key) return undefined;
  const known = Object.hasOwn(BED_STREAMS, key) && BED_STREAMS[key as keyof typeof BED_STREAMS];
  return known || { label: key, short: key, color: BED_STREAMS.triage.color };
}

/** What a bed may be fitted with, always named in this order. */
export const BED_EQUIPMENT = {
  hasOxygen: { label: 'Oxygen', short: 'O₂' },
  hasSuction: { label: 'Suction', short: 'Suct' },
  hasMonitor: { label: 'Monitor', short: 'Mon' },
  hasVentilator: { label: 'Ventilator', short: 'Vent' },
} as const;
export type BedEquipment = keyof typeof BED_EQUIPMENT;
export const BED_EQUIPMENT_FLAGS = Object.keys(BED_EQUIPMENT) as BedEquipment[];
