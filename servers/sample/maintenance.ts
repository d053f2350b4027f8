/*
 * Makes the sample's maintenance data: settings, equipment, stock, servicing and repair jobs. The
 * jobs begin as one list of Told entries, the hand-written ones first and the generated older ones
 * after them. The sets for requests, inspections, procurements and orders each walk that list and
 * keep the part they need. An entry's position is the key of its rows, so the sets refer to each
 * other by working out the same id again instead of looking it up. Technicians and requesters are
 * found in the sample's staff rows. Job times count back from the real clock.
 */
import { type Sample, sampleId } from '../kit/sample';
import { harbour } from './facilities';
import type { Drawing } from './files';
import type { StaffMember } from './staff';

const own = { facilityId: harbour._id };
const TOM = sampleId('ehr user', 'maintenance');
/**
 * References between the sets rest on sampleId giving the same id for the same kind and key. Both
 * ends must therefore use the same words; a key that differs gives an id that belongs to no row,
 * without an error here.
 */
const idOf = (kind: string, key: string) => sampleId(`maintenance ${kind}`, key);
const row = (kind: string, key: string) => ({ _id: idOf(kind, key), id: idOf(kind, key), ...own });

/**
 * Counted in minutes, as inspectMins and completeMins are: 4 * HOUR is 240 and 14 * DAY is 20,160.
 */
const HOUR = 60;
const DAY = 24 * HOUR;

/**
 * The single settings row is stored under the facility's own id, not under one made by idOf, so a
 * facility has one such row at most.
 */
export const maintenanceSettings = (sample: Sample): object[] => [
  {
    _id: harbour._id,
    id: harbour._id,
    ...own,
    liveAt: sample.time(-200, 8),
    currency: 'K',
    trades: ['Electrical', 'Plumbing', 'Refrigeration', 'Carpentry', 'Medical equipment', 'Grounds'],
    locations: ['Plant room', 'Laundry', 'Mortuary', 'Car park', 'Staff housing'],
    approvalLimit: 500,
    approverIds: [],
    quotes: { above: 1000, count: 2 },
    autoCloseDays: 3,
    priorities: [
      { key: 'emergency', hint: 'Somebody may be harmed now', inspectMins: HOUR, completeMins: DAY },
      { key: 'urgent', hint: 'Work on a ward is held up', inspectMins: 4 * HOUR, completeMins: 3 * DAY },
      { key: 'routine', hint: 'Everything else', inspectMins: 3 * DAY, completeMins: 14 * DAY },
    ],
    emails: {
      monthly: ['management@harbour.example'],
      reminder: ['maintenance@velto.example', 'accounts@harbour.example'],
      copyTo: '',
    },
    prefixes: {},
    stepsDone: ['priorities', 'approvals', 'places'],
  },
];

/**
 * A supplier's position is its key, and the code below asks for suppliers by number, such as
 * supplier(0) for the cold room and supplier(2) for the tap cartridges. New names belong at the
 * end; a changed order would point those purchases at somebody else.
 */
const SUPPLIERS = [
  'Boroko Refrigeration',
  'Port Electrical Supplies',
  'Ela Hardware',
  'Lift Services Pacific',
];
export const maintenanceSuppliers = (): object[] =>
  SUPPLIERS.map((name, at) => ({ ...row('supplier', String(at)), name }));
const supplier = (at: number) => idOf('supplier', String(at));

/** Who repairs: the electrician of the sample's staff, else the supervisor himself. */
const technicianOf = (sample: Sample): string =>
  sample.rows<StaffMember>('ehr/staff').find(each => /maintenance technician/i.test(each.role))?.userId ??
  TOM;

/**
 * Codes are strings so that the leading zero survives. Plans and jobs name their equipment by this
 * code, and past servicing copies name, location and trade from the row, so a code used elsewhere
 * must stand here.
 */
const ASSETS: readonly (readonly [
  code: string,
  name: string,
  location: string,
  trade: string,
  make: string,
  condition: string,
])[] = [
  ['0101', 'Generator 1, 500 kVA', 'Plant room', 'Electrical', 'Cummins', 'ok'],
  ['0102', 'Generator 2, 250 kVA', 'Plant room', 'Electrical', 'Cummins', 'watch'],
  ['0105', 'Oxygen plant', 'Plant room', 'Medical equipment', 'Oxair', 'ok'],
  ['0108', 'Lift 1', 'Main Building', 'Electrical', 'Otis', 'in_repair'],
  ['0109', 'Lift 2', 'Main Building', 'Electrical', 'Otis', 'ok'],
  ['0113', 'Cold room 1', 'Kitchen', 'Refrigeration', 'Copeland', 'ok'],
  ['0114', 'Cold room 2', 'Kitchen', 'Refrigeration', 'Copeland', 'out_of_service'],
  ['0118', 'Mortuary fridge', 'Mortuary', 'Refrigeration', 'Mortech', 'ok'],
  ['0121', 'Autoclave 1', 'Operating Theatres', 'Medical equipment', 'Getinge', 'watch'],
  ['0122', 'Autoclave 2', 'Operating Theatres', 'Medical equipment', 'Getinge', 'ok'],
  ['0130', 'Washing machine 1', 'Laundry', 'Electrical', 'Girbau', 'ok'],
  ['0134', 'Water pump', 'Plant room', 'Plumbing', 'Grundfos', 'ok'],
  ['0140', 'Air conditioner, laboratory', 'Laboratory', 'Refrigeration', 'Daikin', 'ok'],
];
const asset = (code: string) => idOf('asset', code);

/**
 * Model, serial and year are worked out from the position. Lift 1 stands at 3 and gets OT-231,
 * 50949 and 2017; the year starts again at 2014 after ten rows.
 */
export const assets = (): object[] =>
  ASSETS.map(([code, name, location, trade, make, condition], at) => ({
    ...row('asset', code),
    code: `AS ${code}`,
    name,
    location,
    trade,
    make,
    condition,
    model: `${make.slice(0, 2).toUpperCase()}-${210 + at * 7}`,
    serial: `${48_210 + at * 913}`,
    installedYear: 2014 + (at % 10),
    warranty: null,
    notes: null,
    documents: [],
  }));

/**
 * due is a day offset for nextDue, so -2 makes a plan whose day has passed. The position is the
 * plan's key, and the first five rows also feed the past servicing, so a changed order changes
 * both.
 */
const PLANS: readonly (readonly [
  asset: string,
  work: string,
  frequency: string,
  due: number,
  by?: string,
])[] = [
  ['0101', 'Weekly run test, 30 minutes on load', 'weekly', 0],
  ['0102', 'Weekly run test, 30 minutes on load', 'weekly', -2],
  ['0105', 'Filters and purity check', 'monthly', 5],
  ['0109', 'Inspection of ropes and brakes', 'quarterly', 19, 'Lift Services Pacific'],
  ['0118', 'Condenser cleaned, temperature log read', 'monthly', 3],
  ['0122', 'Door seal and safety valve', 'quarterly', 44, 'Getinge service'],
  ['0134', 'Bearings and seals', 'half_yearly', 80],
];

/**
 * Rows without a fifth value get null as contractor. The work then goes to the technician; where a
 * contractor is named, nobody of the staff is assigned.
 */
export const servicingPlans = (sample: Sample): object[] =>
  PLANS.map(([code, work, frequency, due, contractor = null], at) => ({
    ...row('plan', String(at)),
    assetId: asset(code),
    work,
    frequency,
    nextDue: sample.day(due),
    assignedIds: contractor ? [] : [technicianOf(sample)],
    contractor,
  }));

/**
 * The name is the part's key. The reorder of tap cartridges further down finds its part by the
 * same text, so a name must be changed in both places.
 */
const PARTS: readonly (readonly [
  name: string,
  trade: string,
  unit: string,
  balance: number,
  reorderAt: number,
  reorderQty: number,
  unitCost: number,
])[] = [
  ['Tap washer, 15 mm', 'Plumbing', 'each', 3, 10, 50, 0.8],
  ['Ceramic tap cartridge', 'Plumbing', 'each', 0, 4, 10, 38],
  ['Pipe clamp', 'Plumbing', 'each', 24, 10, 30, 2.4],
  ['LED tube, 1200 mm', 'Electrical', 'each', 36, 20, 50, 14.5],
  ['Double socket outlet', 'Electrical', 'each', 8, 5, 10, 22],
  ['Cable, 2.5 mm²', 'Electrical', 'm', 140, 50, 100, 3.2],
  ['Door lock, mortice', 'Carpentry', 'each', 2, 2, 6, 64],
  ['Refrigerant R404A, 10 kg', 'Refrigeration', 'each', 1, 1, 2, 310],
  ['Air filter, 600 × 600', 'Refrigeration', 'each', 14, 6, 12, 27],
];
const part = (name: string) => idOf('part', name);

/**
 * Stores go round A, B and C by position, and the supplier alternates between positions 1 and 2 of
 * SUPPLIERS, whatever the part's trade.
 */
export const parts = (): object[] =>
  PARTS.map(([name, trade, unit, balance, reorderAt, reorderQty, unitCost], at) => ({
    ...row('part', name),
    name,
    trade,
    unit,
    balance,
    reorderAt,
    reorderQty,
    unitCost,
    store: `Store ${'ABC'[at % 3]}`,
    supplierId: supplier(1 + (at % 2)),
  }));

/**
 * Gives each part one receipt and one later issue, worked out backwards so that the last
 * balanceAfter equals the balance in PARTS. Tap washers end at 3: with 10 issued, the receipt
 * shows 13 and the issue shows 3.
 */
export const partsMovements = (sample: Sample): object[] =>
  PARTS.flatMap(([name, , , balance, , reorderQty], at) => {
    // A fifth of the reorder quantity, but at least one. For the refrigerant 2 / 5 rounds to 0,
    // which would make an issue of nothing.
    const used = Math.max(1, Math.round(reorderQty / 5));
    const entry = (key: string, fields: object) => ({
      ...row('movement', `${name} ${key}`),
      partId: part(name),
      ...fields,
    });
    return [
      entry('in', {
        type: 'received',
        quantity: reorderQty,
        balanceAfter: balance + used,
        reference: 'PR 26-0071',
        at: sample.time(-40 + at, 10),
      }),
      entry('out', {
        type: 'issued',
        quantity: used,
        balanceAfter: balance,
        reference: `WO 26-03${12 + at}`,
        at: sample.time(-6, 11 + (at % 4)),
      }),
    ];
  });

/**
 * One reported thing and what has come of it so far. The optional parts decide which sets hold a
 * row for it: without a purchase there is no procurement, without an order no work order. Their
 * fields are spread last over the defaults of those rows and so win over them.
 */
interface Told {
  /**
   * The text before the first comma becomes the request's departmentName: "Kitchen, cold room 2"
   * gives Kitchen. Without a comma the whole text is used.
   */
  where: string;
  /**
   * Serves as the request's description and, if there is an order, as its title and scope too.
   */
  what: string;
  /** Hours ago. */
  ago: number;
  priority: string;
  trade: string;
  /**
   * The key from which the requester's user id is worked out, not a name to show. The value
   * frontdesk also turns the request into one that came by phone.
   */
  by?: string;
  /**
   * A code from ASSETS, not an id; the sets turn it into one through asset.
   */
  asset?: string;
  /**
   * Further fields of the request itself, spread over it last. The window in the playroom uses
   * this for its confirmation.
   */
  more?: object;
  inspection?: object;
  purchase?: { status: string; [more: string]: unknown };
  order?: object;
}

/**
 * Counts back from the moment of the call and takes fractions: 0.4 is 24 minutes ago. A negative
 * number gives a time to come. Several callbacks in this module call their index by the same name,
 * which hides this function inside them.
 */
const at = (hoursAgo: number): string => new Date(Date.now() - hoursAgo * 3_600_000).toISOString();

/**
 * A line is free text as long as partId is null; a caller that means a part in stock must set it
 * afterwards, as the reorder of tap cartridges does. Nothing counts as received unless a fifth
 * argument says so.
 */
const line = (id: string, name: string, qty: number, unitPrice: number, received = 0) => ({
  id,
  name,
  qty,
  unit: 'each',
  unitPrice,
  received,
  partId: null,
});

/** One broken thing at each stage of its way. */
function told(sample: Sample): Told[] {
  // Looked up once and shared by the entries below, so that inspections and orders name the same
  // person.
  const technician = technicianOf(sample);
  const day = (offset: number) => sample.day(offset);
  // Describes an inspection that is done, begun 0.3 hours, or 18 minutes, before its end. more is
  // spread last, so it can replace the outcome work_order by procurement or no_work. The
  // laboratory's inspection is only planned and is written out by hand, because it must not have a
  // doneAt.
  const inspected = (ago: number, findings: string, scope: string, more: object = {}) => ({
    inspectorId: technician,
    startedAt: at(ago + 0.3),
    doneAt: at(ago),
    outcome: 'work_order',
    recordedByName: 'Tom Aihi',
    findings,
    scope,
    contractorNeeded: false,
    estimatedHours: 2,
    materials: [],
    attachments: [],
    ...more,
  });
  // Positions are keys here. An entry put in or moved shifts the ids and numbers of those after
  // it, the generated older jobs included. The two quotes for the autoclave, 1990 and 1990 + 260 =
  // 2250, repeat the file keys and sums written in maintenanceFiles, so change them together.
  return [
    {
      where: 'Emergency, resus bay 1',
      what: 'Socket without power above the bed',
      ago: 0.4,
      priority: 'emergency',
      trade: 'Electrical',
      by: 'headnurse',
    },
    {
      where: 'Surgical Ward, bathroom 2',
      what: 'Tap drips',
      ago: 5,
      priority: 'routine',
      trade: 'Plumbing',
      by: 'headnurse',
    },
    {
      where: 'Laboratory',
      what: 'Air conditioner leaks on the floor',
      ago: 7,
      priority: 'urgent',
      trade: 'Refrigeration',
      by: 'doctor',
      asset: '0140',
      inspection: { inspectorId: technician, plannedAt: sample.time(0, 14) },
    },
    {
      where: 'Kitchen, cold room 2',
      what: 'Cold room 2 does not cool',
      ago: 50,
      priority: 'emergency',
      trade: 'Refrigeration',
      by: 'catering',
      asset: '0114',
      inspection: inspected(
        49,
        'Compressor seized. Needs a new one and refrigerant.',
        'Replace the compressor',
        {
          outcome: 'procurement',
          estimatedHours: 4,
          materials: [
            line('l1', 'Compressor, 3 horsepower', 1, 3400),
            line('l2', 'Refrigerant R404A, 10 kg', 2, 310),
          ],
        },
      ),
      purchase: {
        status: 'part_received',
        supplierId: supplier(0),
        neededBy: day(0),
        expectedOn: day(1),
        lines: [
          line('l1', 'Compressor, 3 horsepower', 1, 3400),
          line('l2', 'Refrigerant R404A, 10 kg', 2, 310, 2),
        ],
        reason: 'Meat and milk stand in cold room 1',
        stateSince: at(5),
        sentAt: at(28),
        decidedAt: at(26),
        decidedByName: 'Grace Kila',
        orderedAt: at(25),
        orderedByName: 'Tom Aihi',
      },
      order: { assignedIds: [technician], safety: 'Isolate power at board K2 before opening the unit' },
    },
    {
      where: 'Operating Theatres, sterilising',
      what: 'Autoclave 1 loses steam at the door',
      ago: 30,
      priority: 'urgent',
      trade: 'Medical equipment',
      by: 'doctor',
      asset: '0121',
      inspection: inspected(26, 'Door seal is brittle, hinge worn.', 'Replace seal and hinge', {
        outcome: 'procurement',
      }),
      purchase: {
        status: 'awaiting_approval',
        supplierName: 'Getinge service',
        neededBy: day(6),
        lines: [line('l1', 'Door seal', 1, 1150), line('l2', 'Hinge set', 1, 840)],
        reason: 'Autoclave 2 does all the work',
        stateSince: at(20),
        sentAt: at(20),
        quotes: ['getinge', 'medical'].map((name, index) => ({
          key: `maintenance/quote-${name}.pdf`,
          name: `Quote ${name}.pdf`,
          kind: 'quote',
          amount: 1990 + index * 260,
          byName: 'Tom Aihi',
          at: at(21),
        })),
      },
    },
    {
      where: 'Main Building, lift 1',
      what: 'Lift 1 stops between floors',
      ago: 20,
      priority: 'urgent',
      trade: 'Electrical',
      by: 'frontdesk',
      asset: '0108',
      inspection: inspected(18, 'Door contact on floor 2 is burnt.', 'Replace the door contact'),
      order: {
        assignedIds: [technician],
        plannedDate: day(0),
        plannedStart: '09:00',
        startedAt: at(1),
        safety: 'Lock the lift off at the main switch; nobody in the shaft alone',
      },
    },
    {
      where: 'Maternity Ward, store',
      what: 'Door of the store does not lock',
      ago: 40,
      priority: 'routine',
      trade: 'Carpentry',
      by: 'nurse',
      inspection: inspected(30, 'Lock is worn out.', 'Fit a new mortice lock', {
        materials: [line('l1', 'Door lock, mortice', 1, 64)],
      }),
      order: { assignedIds: [technician], plannedDate: day(1), plannedStart: '10:30' },
    },
    {
      where: 'Medical Ward, bed 12',
      what: 'Oxygen outlet hisses',
      ago: 26,
      priority: 'urgent',
      trade: 'Medical equipment',
      by: 'nurse',
      inspection: inspected(24, 'Seal of the outlet is torn.', 'Replace the seal'),
      order: {
        assignedIds: [technician],
        plannedDate: day(-1),
        startedAt: at(22),
        completedAt: at(21),
        workDone: 'Seal replaced, outlet tested for leaks',
        hours: 0.75,
        totalCost: 18,
        partsUsed: [],
      },
    },
    {
      where: 'Paediatrics, playroom',
      what: 'Window does not close',
      ago: 120,
      priority: 'routine',
      trade: 'Carpentry',
      by: 'headnurse',
      inspection: inspected(90, 'Closes well; a toy was in the frame.', '', { outcome: 'no_work' }),
      more: { confirmedAt: at(80), confirmedByName: 'Helen Sios' },
    },
  ];
}

/**
 * Where, what, trade and cost of the older jobs. The rows are used in turn, so each of the six
 * comes back six times in a list of 36.
 */
const JOBS: readonly (readonly [where: string, what: string, trade: string, cost: number])[] = [
  ['Outpatients, room 4', 'Light flickers', 'Electrical', 14.5],
  ['Surgical Ward, bed 7', 'Call bell does not ring', 'Electrical', 46],
  ['Pharmacy', 'Drain is blocked', 'Plumbing', 0],
  ['Laundry', 'Washing machine 1 leaks', 'Plumbing', 128],
  ['Emergency, entrance', 'Automatic door stays open', 'Electrical', 212],
  ['Medical Ward, kitchenette', 'Kettle trips the fuse', 'Electrical', 22],
];

const FORMER = 36;

/** What was repaired in the last weeks; nobody answered for most of it. */
const former = (sample: Sample): Told[] =>
  Array.from({ length: FORMER }, (_, index) => {
    const [where, what, trade, totalCost] = JOBS[index % JOBS.length]!;
    // Starts at 150 hours, beyond the 120 of the oldest hand-written entry, and goes back 31 hours
    // a step. The last one lies 1,235 hours back, about 51 days.
    const ago = 150 + index * 31;
    const technician = technicianOf(sample);
    // Without an inspection or a purchase, such an entry gives a request and a finished order and
    // nothing else. Work starts 22 hours after the report and takes two more to complete: for the
    // first one, 128 and 126 hours ago.
    return {
      where,
      what,
      ago,
      trade,
      priority: index % 5 === 0 ? 'urgent' : 'routine',
      by: index % 3 ? 'nurse' : 'frontdesk',
      order: {
        assignedIds: [technician],
        plannedDate: at(ago - 20).slice(0, 10),
        startedAt: at(ago - 22),
        completedAt: at(ago - 24),
        workDone: 'Repaired and tested',
        hours: 1 + (index % 3) / 2,
        totalCost,
        partsUsed: [],
      },
    };
  });

/**
 * The hand-written entries must come first. maintenanceHistory walks them alone and relies on
 * their positions being the same as in this joined list.
 */
const all = (sample: Sample) => [...told(sample), ...former(sample)];
/**
 * Counts down from 412, so a later position gets a lower number: as a request, position 0 ends in
 * 0412 and position 44 in 0368. The other registers add an offset to the index to start lower. The
 * two digits in front come from the year of the sample's day.
 */
const number = (register: string, index: number, sample: Sample) =>
  `${register} ${sample.day().slice(2, 4)}-${String(412 - index).padStart(4, '0')}`;

export const workRequests = (sample: Sample): object[] => {
  const staff = sample.rows<StaffMember>('ehr/staff');
  return all(sample).map(({ where, what, ago, priority, trade, by = '', asset: code, more }, index) => {
    // Compares ids worked out from the key, so the staff member's own name plays no part. If
    // nobody matches, the name shown falls back to Front desk.
    const person = staff.find(({ userId }) => userId === sampleId('ehr user', by));
    // For a call taken at the desk, requestedBy stays empty even when the staff list has that
    // user, while the name is still filled in.
    const isPhoned = by === 'frontdesk';
    // Reports older than six hours count as triaged, 12 minutes after they came in. The socket at
    // 0.4 hours and the tap at 5 are still waiting; the air conditioner at 7 is not.
    return {
      ...row('request', String(index)),
      number: number('WR', index, sample),
      location: where,
      departmentName: where.split(',')[0],
      description: what,
      priority,
      trade,
      source: isPhoned ? 'phone' : 'velto',
      requestedBy: isPhoned ? '' : (person?.userId ?? ''),
      requestedByName: person?.name ?? 'Front desk',
      contact: isPhoned ? 'extension 100' : null,
      assetId: code ? asset(code) : null,
      receivedAt: at(ago),
      attachments: [],
      round: 0,
      ...(ago > 6 ? { triagedAt: at(ago - 0.2), triagedByName: 'Tom Aihi' } : {}),
      ...more,
    };
  });
};

/**
 * flatMap drops entries without an inspection while the index goes on counting over the whole
 * list. Filtering beforehand would renumber the rest, and requestId would point at other requests.
 */
export const maintenanceInspections = (sample: Sample): object[] =>
  all(sample).flatMap(({ inspection }, index) =>
    inspection
      ? {
          ...row('inspection', String(index)),
          number: number('IN', 24 + index, sample),
          requestId: idOf('request', String(index)),
          round: 0,
          recordedByName: 'Tom Aihi',
          ...inspection,
        }
      : [],
  );

/**
 * inspectionId is worked out from the position, so an entry with a purchase needs an inspection as
 * well. The entry's own fields replace the defaults: the cold room names its supplier by id, the
 * autoclave by name. The last row springs from low stock, not from a request; its key is a word
 * and cannot meet a position.
 */
export const procurements = (sample: Sample): object[] => [
  ...all(sample).flatMap(({ purchase, ago }, index) =>
    purchase
      ? {
          ...row('procurement', String(index)),
          number: number('PR', 320 + index, sample),
          kind: 'materials',
          source: 'inspection',
          requestId: idOf('request', String(index)),
          round: 0,
          inspectionId: idOf('inspection', String(index)),
          quotes: [],
          revision: 1,
          createdBy: TOM,
          createdAt: at(ago - 2),
          supplierId: null,
          supplierName: null,
          ...purchase,
        }
      : [],
  ),
  {
    ...row('procurement', 'tap'),
    number: number('PR', 318, sample),
    kind: 'materials',
    source: 'reorder',
    status: 'ordered',
    supplierId: supplier(2),
    supplierName: null,
    quotes: [],
    revision: 1,
    lines: [{ ...line('l1', 'Ceramic tap cartridge', 10, 38), partId: part('Ceramic tap cartridge') }],
    createdBy: TOM,
    createdAt: at(60),
    sentAt: at(59),
    decidedAt: at(59),
    decidedByName: 'Tom Aihi',
    orderedAt: at(58),
    orderedByName: 'Tom Aihi',
    expectedOn: sample.day(2),
    stateSince: at(58),
    neededBy: null,
    reason: null,
  },
];

/** The servicing of the last weeks, nearly all of it in time. */
const serviced = (sample: Sample): object[] =>
  PLANS.slice(0, 5).flatMap(([code, work], index) =>
    [1, 2, 3].map(before => {
      // A plan whose code is not in ASSETS would make this line throw, since there would be
      // nothing to take apart.
      const [, name, location, trade] = ASSETS.find(([each]) => each === code)!;
      // Fourteen days between turns, plus one more day back for each plan: the first plan falls
      // 14, 28 and 42 days ago, the second 15, 29 and 43.
      const due = sample.day(-14 * before - index);
      // One of the fifteen services is late: the latest turn of the second plan was due on day -15
      // and completed on day -10.
      const isLate = index === 1 && before === 1;
      return {
        ...row('order', `service ${index} ${before}`),
        kind: 'servicing',
        planId: idOf('plan', String(index)),
        number: number('WO', 60 + FORMER + index * 3 + before, sample),
        serviceDue: due,
        assetId: asset(code),
        title: `${work}, ${name}`,
        scope: work,
        location,
        trade,
        priority: 'routine',
        contractor: null,
        assignedIds: [technicianOf(sample)],
        plannedDate: due,
        issuedAt: `${due}T00:10:00.000Z`,
        issuedByName: 'Velto',
        startedAt: `${due}T00:20:00.000Z`,
        hours: 1,
        totalCost: 0,
        partsUsed: [],
        completedAt: isLate ? sample.time(-10, 11) : `${due}T01:00:00.000Z`,
        attachments: [],
        workDone: 'Done as planned',
        doneByName: 'Tom Aihi',
        recordedByName: 'Tom Aihi',
      };
    }),
  );

/**
 * Joins two kinds of order: servicing points back to a plan, a job to its request. Their keys
 * differ in form, "service 1 2" against "1", so the ids are made from different texts. A job is
 * issued twelve hours after the report, but at least half an hour ago; a report 5 hours old would
 * otherwise be issued 7 hours from now.
 */
export const workOrders = (sample: Sample): object[] => [
  ...serviced(sample),
  ...all(sample).flatMap(({ order, where, what, ago, priority, trade, asset: code }, index) =>
    order
      ? {
          ...row('order', String(index)),
          number: number('WO', 57 + index, sample),
          kind: 'job',
          requestId: idOf('request', String(index)),
          round: 0,
          title: what,
          scope: what,
          location: where,
          priority,
          trade,
          contractor: null,
          plannedDate: null,
          plannedStart: null,
          estimatedHours: 2,
          safety: null,
          attachments: [],
          assetId: code ? asset(code) : null,
          doneByName: 'Tom Aihi',
          issuedAt: at(Math.max(0.5, ago - 12)),
          issuedByName: 'Tom Aihi',
          ...order,
        }
      : [],
  ),
];

export const maintenanceHistory = (sample: Sample): object[] =>
  told(sample).flatMap(({ ago, purchase, order }, index) => {
    const request = idOf('request', String(index));
    // The request stands first in about, followed by the purchase or order the event concerns, so
    // one event can be found from either side.
    const event = (key: string, summary: string, hours: number, ...about: string[]) => ({
      ...row('event', `${index} ${key}`),
      about: [request, ...about],
      summary,
      at: at(hours),
    });
    // Tests for the key orderedAt, which the cold room's purchase has and the autoclave's has not.
    // The hours 26 and 25 used for approval and order below repeat decidedAt and orderedAt of the
    // cold room, so they must change together.
    const bought = purchase && 'orderedAt' in purchase;
    // The hours for raising and issuing follow the same sums as createdAt in procurements and
    // issuedAt in workOrders. A change to one side needs the same change here, or history and
    // record disagree.
    return [
      event('reported', 'Reported', ago),
      ...(purchase
        ? [event('raised', 'Purchase raised, Tom Aihi', ago - 2, idOf('procurement', String(index)))]
        : []),
      ...(bought
        ? [
            event('approved', 'Purchase approved, Grace Kila', 26, idOf('procurement', String(index))),
            event('ordered', 'Ordered, Tom Aihi', 25, idOf('procurement', String(index))),
          ]
        : []),
      ...(order
        ? [
            event(
              'issued',
              'Work order issued, Tom Aihi',
              Math.max(0.5, ago - 12),
              idOf('order', String(index)),
            ),
          ]
        : []),
    ];
  });

export const maintenanceSchedules = (): object[] => [
  {
    ...row('schedule', '1'),
    report: 'open-jobs',
    cadence: 'daily',
    at: '16:00',
    dayOfWeek: null,
    dayOfMonth: null,
    recipients: ['maintenance@velto.example'],
  },
];

/** The papers that suppliers have sent. */
export const maintenanceFiles = (): object[] =>
  [
    ['getinge', 'Getinge service', 'Door seal and hinge set, fitted: K 1,990.00'],
    ['medical', 'Medical Equipment Ltd', 'Door seal and hinge set: K 2,250.00'],
  ].map(([name, from, text]) => ({
    ...row('file', name!),
    key: `maintenance/quote-${name}.pdf`,
    fileName: `Quote ${name}.pdf`,
    mimeType: 'application/pdf',
    uploadedBy: TOM,
    drawing: { letter: `Quote of ${from}`, lines: [text!] } satisfies Drawing,
  }));
