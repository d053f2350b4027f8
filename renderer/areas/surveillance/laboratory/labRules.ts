/*
 * Turns the answers of the laboratory requests into typed figures and does the arithmetic on them.
 * Each reader first passes the answer through `expectKnown`, then looks for the figures at the top
 * or under `data`. What is missing stays undefined rather than zero, and the tabs rely on that to
 * tell "unknown" from "none". Nothing here keeps state.
 */
import { asNumber, expectKnown, type Fields, inside, isRecord } from '#core/kit/answers';
import { number, type RecordBy, recordReader, text } from '#core/kit/records';

/** What a tab asks for; nothing that is not chosen is sent. */
export interface LabQuery {
  regionCode: string;
  districtCode: string;
  date: string;
}

/** One day of one laboratory, and under which names the server sends it. */
export const SURVEILLANCE_LAB_ACTIVITY = {
  facilityId: text('facilityId', 'id', '_id'),
  facilityName: text('facilityName', 'name'),
  regionCode: text('regionCode', 'region'),
  totalTests: number('totalTests', 'tests'),
  newPatients: number('newPatients'),
  appointments: number('appointments'),
  referrals: number('referrals'),
};
export const labActivityOf = recordReader('activity', SURVEILLANCE_LAB_ACTIVITY);
export type LabActivity = RecordBy<typeof labActivityOf>;

/** The laboratories of an answer. Figures of the whole country come without a list: they are one row. */
export function labActivityRows(answer: unknown): LabActivity[] {
  const root = inside(expectKnown(answer));
  const body = isRecord(root.data) ? root.data : root;
  // The first array wins, even an empty one, which then means no rows. For `{ data: { facilities:
  // [...] } }` the body is `data`, so the second entry finds the list.
  const lists = [answer, body.facilities, root.facilities, root.data, body.data];
  const list = lists.find(Array.isArray);
  if (list) return list.filter(isRecord).map(labActivityOf);
  // One of the two figures is enough for a country row; an answer with just a message gives none.
  if (body.totalTests === undefined && body.appointments === undefined) return [];
  // The answer is spread last, so a name or region it carries replaces the default.
  return [labActivityOf({ facilityName: 'National Summary', regionCode: '', ...body })];
}

/**
 * Once `data` is a record, fields standing beside it are no longer looked at.
 */
const bodyOf = (answer: unknown): Fields => {
  const root = inside(expectKnown(answer));
  return isRecord(root.data) ? root.data : root;
};

export const testStatistics = (answer: unknown) => {
  const body = bodyOf(answer);
  return {
    totalRequests: asNumber(body.totalRequests),
    completed: asNumber(body.completed),
    urgent: asNumber(body.urgent),
  };
};
export const testVolume = (answer: unknown) => {
  const body = bodyOf(answer);
  return {
    today: asNumber(body.today),
    thisWeek: asNumber(body.thisWeek),
    thisMonth: asNumber(body.thisMonth),
  };
};

/** New patients for each hundred appointments; nothing where one of them is missing or zero. */
export function newPatientRatio({ newPatients, appointments }: LabActivity) {
  if (!newPatients || !appointments) return undefined;
  // Rounded before it is judged, so text and colour agree: 49.96 becomes 50.0 and counts as good.
  const percent = Number(((newPatients / appointments) * 100).toFixed(1));
  return {
    text: `${percent.toFixed(1)}%`,
    color: percent >= 50 ? 'good' : percent >= 25 ? 'warning' : 'critical',
  };
}

export interface LabWorkforce {
  labTechs?: number;
  labStaff?: number;
  pathologists?: number;
  adminStaff?: number;
  supportStaff?: number;
  departments?: number;
}
export function labWorkforce(answer: unknown): LabWorkforce {
  const body = bodyOf(answer);
  const names = [
    'labTechs',
    'labStaff',
    'pathologists',
    'adminStaff',
    'supportStaff',
    'departments',
  ] as const;
  // The result has a key for each name, with undefined where there is no figure, so readers must
  // test the value and not the key.
  return Object.fromEntries(names.map(name => [name, asNumber(body[name])]));
}

export const LAB_WORKFORCE_GROUPS = [
  {
    key: 'labTechs',
    label: 'Lab Technicians',
    // `labStaff` steps in just when `labTechs` is missing; a reported 0 stays 0. The total below
    // prefers them the other way round, because there the common figure must not be added to its
    // parts.
    value: (staff: LabWorkforce) => staff.labTechs ?? staff.labStaff,
    color: '#3B82F6',
    description: 'Certified lab technicians performing tests',
  },
  {
    key: 'pathologists',
    label: 'Pathologists',
    value: (staff: LabWorkforce) => staff.pathologists,
    color: '#8B5CF6',
    description: 'Doctors specialising in laboratory medicine',
  },
  {
    key: 'admin',
    label: 'Admin Staff',
    value: (staff: LabWorkforce) => staff.adminStaff,
    color: '#10B981',
    description: 'Administrative and front-desk personnel',
  },
  {
    key: 'support',
    label: 'Support Staff',
    value: (staff: LabWorkforce) => staff.supportStaff,
    color: '#F59E0B',
    description: 'Porters, cleaners, and ancillary workers',
  },
] as const;

/** Everybody once: `labStaff` stands for technicians and pathologists together. */
export const totalWorkforce = (staff: LabWorkforce): number =>
  (staff.labStaff ?? (staff.labTechs ?? 0) + (staff.pathologists ?? 0)) +
  (staff.adminStaff ?? 0) +
  (staff.supportStaff ?? 0);
