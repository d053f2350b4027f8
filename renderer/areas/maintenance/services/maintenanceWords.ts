/** What screens of the workshop follow; the last three also name what waits on this device. */
export const MAINTENANCE_COLLECTIONS = [
  'maintenance',
  'maintenance-jobs',
  'maintenance-store',
  'maintenance-requests',
] as const;

/** Code, word, and its colour where the word has no usual one. Pages make vocabularies of these tables, the local server reads their words. */
type Words = Readonly<Record<string, readonly [label: string, color?: string]>>;

export const PRIORITY_WORDS = {
  emergency: ['Emergency'],
  urgent: ['Urgent'],
  routine: ['Routine'],
} as const satisfies Words;

/** The road of a broken thing. What has gone through all of them is "done". */
export const MAINTENANCE_STAGES = [
  'request',
  'inspection',
  'procurement',
  'work_order',
  'completion',
] as const;

export const STAGE_WORDS = {
  request: ['Work request', 'warning'],
  inspection: ['Inspection', 'info'],
  procurement: ['Purchase', 'info'],
  work_order: ['Work order', 'info'],
  completion: ['Confirmation', 'info'],
  done: ['Done'],
} as const satisfies Words;

/** Of requests, inspections and jobs. */
export const STATUS_WORDS = {
  pending: ['Pending'],
  open: ['Open'],
  in_progress: ['In progress'],
  waiting_parts: ['Waiting for parts', 'warning'],
  completed: ['Completed'],
  cancelled: ['Cancelled'],
} as const satisfies Words;

export const isFinished = (status: string): boolean => status === 'completed' || status === 'cancelled';

/** Stands first in every register, however long ago it came in. */
export const isOpenEmergency = ({ priority, status }: { priority: string; status: string }): boolean =>
  priority === 'emergency' && !isFinished(status);

export const SOURCE_WORDS = {
  velto: ['Velto', 'info'],
  phone: ['Phone', 'gray'],
  email: ['Email', 'gray'],
  form: ['Paper form', 'gray'],
  in_person: ['In person', 'gray'],
} as const satisfies Words;

export const OUTCOME_WORDS = {
  work_order: ['Issue a work order'],
  procurement: ['Buy parts first'],
  no_work: ['No work needed'],
} as const satisfies Words;

export const PURCHASE_WORDS = {
  draft: ['Draft'],
  returned: ['Sent back', 'warning'],
  awaiting_approval: ['Awaiting approval', 'warning'],
  approved: ['Approved'],
  ordered: ['Ordered', 'info'],
  part_received: ['Part received', 'info'],
  received: ['Received', 'gray'],
  cancelled: ['Cancelled'],
} as const satisfies Words;

/** Nothing more comes of it. */
export const isPurchaseOver = (status: string): boolean => status === 'received' || status === 'cancelled';

export const KIND_WORDS = {
  materials: ['Materials or parts'],
  equipment: ['Equipment'],
  contractor: ['Contractor'],
} as const satisfies Words;

export const CONDITION_WORDS = {
  ok: ['Working', 'good'],
  watch: ['Watch', 'warning'],
  in_repair: ['In repair', 'warning'],
  out_of_service: ['Out of service', 'urgent'],
} as const satisfies Words;

export const isOutOfUse = (condition: string): boolean =>
  condition === 'in_repair' || condition === 'out_of_service';

export const FREQUENCY_WORDS = {
  weekly: ['Every week'],
  monthly: ['Every month'],
  quarterly: ['Every 3 months'],
  half_yearly: ['Every 6 months'],
  yearly: ['Every year'],
} as const satisfies Words;

export const MOVEMENT_WORDS = {
  received: ['Received'],
  issued: ['Issued'],
  adjusted: ['Count correction'],
} as const satisfies Words;

/** Each register counts its own records: "WR 26-0412". Asset codes never begin anew. */
export const MAINTENANCE_REGISTERS = [
  { key: 'WR', label: 'Work requests' },
  { key: 'IN', label: 'Inspections' },
  { key: 'PR', label: 'Procurement' },
  { key: 'WO', label: 'Work orders' },
  { key: 'AS', label: 'Asset codes' },
] as const;

/** "K 1,234.50"; empty for what has no amount. */
export function formatMaintenanceMoney(value: number | '' | null | undefined, currency = 'K'): string {
  if (value === '' || value === null || value === undefined || !Number.isFinite(Number(value))) return '';
  const amount = Number(value).toLocaleString('en-AU', {
    minimumFractionDigits: 2,
    maximumFractionDigits: 2,
  });
  return `${currency || 'K'} ${amount}`;
}

/** A paper of the workshop, as the server makes it. */
export interface MaintenanceReport {
  key: string;
  label: string;
  group: string;
  /** What it is asked for, in the order of its fields. */
  params: readonly string[];
  schedulable?: boolean;
}

export const MAINTENANCE_REPORT_GROUPS: readonly (readonly [id: string, caption: string])[] = [
  ['Management', 'For management'],
  ['Work', 'Jobs and servicing'],
  ['Registers', 'Registers'],
];

export const MAINTENANCE_REPORT_CATALOGUE: readonly MaintenanceReport[] = [
  { key: 'monthly', label: 'Monthly report', group: 'Management', params: ['month'], schedulable: true },
  {
    key: 'costs',
    label: 'Costs by department',
    group: 'Management',
    params: ['from', 'to'],
    schedulable: true,
  },
  { key: 'open-jobs', label: 'Open jobs', group: 'Work', params: [], schedulable: true },
  { key: 'servicing-due', label: 'Servicing due', group: 'Work', params: [], schedulable: true },
  { key: 'procurement-open', label: 'Open procurement', group: 'Work', params: [], schedulable: true },
  { key: 'request-register', label: 'Work request register', group: 'Registers', params: ['from', 'to'] },
  { key: 'inspection-register', label: 'Inspection register', group: 'Registers', params: ['from', 'to'] },
  { key: 'procurement-register', label: 'Procurement register', group: 'Registers', params: ['from', 'to'] },
  { key: 'work-order-register', label: 'Work order register', group: 'Registers', params: ['from', 'to'] },
  { key: 'asset-register', label: 'Asset register', group: 'Registers', params: [] },
  { key: 'parts-store', label: 'Parts store', group: 'Registers', params: [] },
];
