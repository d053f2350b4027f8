/*
 * Turns raw server answers into the typed records of the maintenance area. Some readers are maps
 * of field readers handed to recordReader, others are plain functions that apply each field reader
 * themselves; part and many nest one reader inside another. The exported types are derived from
 * the readers, so a field added to a reader reaches its type at once. The nesting is evaluated
 * while the module loads, so a reader must stand above those that use it: inspection before
 * procurement, then workOrder, then workRequest.
 */
import { asNumber, asText, type Fields, inside, isRecord } from '#core/kit/answers';
import {
  code,
  day,
  figure,
  flag,
  many,
  number,
  part,
  person,
  type RecordBy,
  recordReader,
  reference,
  text,
} from '#core/kit/records';

/**
 * Reads a list of names in whichever form it comes: an array of texts, an array of records with a
 * name, or one text with commas. "Ward 1, Ward 2" gives two entries without the space. Blank
 * entries are dropped, duplicates stay, and any other kind of value gives an empty list.
 */
const textsIn = (value: unknown): string[] => {
  const list = Array.isArray(value) ? value : typeof value === 'string' ? value.split(',') : [];
  return list.map(each => (isRecord(each) ? asText(each.name) : asText(each)).trim()).filter(Boolean);
};
/**
 * Keeps every name it finds and turns a count that is not a number into 0, so callers can add the
 * figures up without checking them.
 */
const counts = (value: unknown): Readonly<Record<string, number>> =>
  Object.fromEntries(Object.entries(inside(value)).map(([name, count]) => [name, asNumber(count) ?? 0]));

/** A file that the server keeps; its key opens it. */
const file = (record: Fields) => ({
  key: text('key', 'fileKey', 'url')(record),
  name: text('name', 'fileName')(record) || 'file',
  kind: text('kind')(record) || null,
  amount: number('amount')(record),
  byName: person('byName', 'uploadedByName')(record),
  at: text('at', 'uploadedAt')(record),
});
export type StoredFile = ReturnType<typeof file>;

/**
 * The summary may come under the name text and the time under createdAt; several names given to
 * one field reader stand for the same value.
 */
const historyItem = (record: Fields) => ({
  summary: text('summary', 'text')(record),
  at: text('at', 'createdAt')(record),
});
export type HistoryItem = ReturnType<typeof historyItem>;

/**
 * One shape serves the materials of an inspection, the lines of a purchase and the materials of a
 * work order template, so a change here reaches all three.
 */
const itemLine = (record: Fields) => ({
  /** Of the line itself, so that what arrives is counted on the right one. */
  id: text('id', '_id')(record),
  name: text('name', 'item')(record),
  qty: figure('qty', 'quantity')(record),
  unit: text('unit')(record),
  unitPrice: number('unitPrice', 'price')(record),
  received: figure('received')(record),
  partId: reference('partId', 'part')(record),
});
export type ItemLine = ReturnType<typeof itemLine>;

/**
 * Only the name is listed, yet requestSteps compares the _id of workers: recordReader supplies
 * that itself, here as for the other records it builds.
 */
const worker = recordReader('worker', { name: person('name', 'displayName', 'fullName') });
export type Worker = RecordBy<typeof worker>;
/**
 * Shared by administrators and suppliers in readBootstrap.
 */
const named = recordReader('record', { name: text('name'), role: text('role', 'roleName') });

/**
 * A plain map of field readers and not yet a reader. assetName picks four of them and
 * maintenanceAsset spreads them all, so the short and the full asset read a shared field in the
 * same way.
 */
const asset = {
  code: text('code'),
  name: text('name'),
  location: text('location'),
  trade: text('trade'),
  make: text('make'),
  model: text('model'),
  serial: text('serial', 'serialNumber'),
  installedYear: number('installedYear'),
  warranty: text('warranty'),
  condition: code('condition'),
  notes: text('notes'),
  documents: many(file, 'documents'),
  servicing: text('servicing'),
  nextService: day('nextService'),
  jobsThisYear: figure('jobsThisYear'),
  costThisYear: figure('costThisYear'),
  warning: text('warning'),
};
/**
 * The short asset carried by requests, orders and plans. It has no plans or orders of its own,
 * which keeps the nesting finite when an asset lists plans that name their asset again.
 */
const assetName = recordReader('asset', {
  code: asset.code,
  name: asset.name,
  location: asset.location,
  condition: asset.condition,
});

/** What a record tells of those that it belongs to. */
const requestName = recordReader('request', {
  number: text('number'),
  location: text('location'),
  departmentName: text('departmentName'),
  description: text('description'),
  priority: code('priority'),
  trade: text('trade'),
  assetId: reference('assetId', 'asset'),
  pastInspect: flag('pastInspect'),
  requestedByName: person('requestedByName', 'requestedBy'),
  contact: text('contact'),
  attachments: many(file, 'attachments'),
});

/**
 * Its request is the short requestName and not workRequest, because workRequest nests inspections
 * in turn and is defined further down: naming it here would throw while the module loads. The
 * field inspector can feed both inspectorId, as a reference, and inspectorName, as a person.
 */
export const inspection = recordReader('inspection', {
  number: text('number'),
  round: figure('round'),
  status: code('status'),
  request: part(requestName, 'request', 'workRequest'),
  inspectorId: reference('inspectorId', 'inspector'),
  inspectorName: person('inspectorName', 'inspector'),
  plannedAt: text('plannedAt'),
  startedAt: text('startedAt'),
  doneAt: text('doneAt', 'completedAt'),
  recordedByName: person('recordedByName'),
  findings: text('findings'),
  scope: text('scope'),
  materials: many(itemLine, 'materials'),
  contractorNeeded: flag('contractorNeeded'),
  estimatedHours: number('estimatedHours'),
  attachments: many(file, 'attachments'),
  outcome: code('outcome'),
  /** What was done to it on this device and waits: "started", "completed". */
  savedHere: text('savedHere'),
});
export type MaintenanceInspection = RecordBy<typeof inspection>;

/**
 * Carries a reduced inspection with number, findings, inspector and attachments. Code that needs
 * its scope or materials has to take them from a full inspection record. The round is what
 * presentParts compares to tell whether the purchase belongs to the present pass of the request.
 */
export const procurement = recordReader('procurement', {
  number: text('number'),
  round: figure('round'),
  status: code('status'),
  kind: code('kind'),
  createdAt: text('createdAt'),
  createdBy: reference('createdBy'),
  createdByName: person('createdByName', 'raisedByName'),
  source: code('source'),
  inspection: part(
    recordReader('inspection', {
      number: text('number'),
      findings: text('findings'),
      inspectorName: person('inspectorName', 'inspector'),
      attachments: many(file, 'attachments'),
    }),
    'inspection',
  ),
  request: part(requestName, 'request', 'workRequest'),
  supplierId: reference('supplierId', 'supplier'),
  supplierName: text('supplierName', 'supplier.name'),
  lines: many(itemLine, 'lines', 'items'),
  total: figure('total'),
  waitingDays: figure('waitingDays'),
  neededBy: day('neededBy'),
  reason: text('reason'),
  quotes: many(file, 'quotes'),
  invoices: many(file, 'invoices'),
  /** Counts its changes: a decision is about the purchase that was read. */
  revision: figure('revision'),
  sentAt: text('sentAt'),
  decidedAt: text('decidedAt'),
  decidedByName: person('decidedByName'),
  /** Why it was sent back or cancelled. */
  decisionNote: text('decisionNote'),
  orderedAt: text('orderedAt'),
  orderedByName: person('orderedByName'),
  expectedOn: day('expectedOn'),
  receivedAt: text('receivedAt'),
  history: many(historyItem, 'history'),
  savedHere: text('savedHere'),
});
export type ProcurementRequest = RecordBy<typeof procurement>;

/**
 * Differs from an item line in telling where the part came from and what it cost, with no unit
 * price and nothing still to be received.
 */
const partUsed = (record: Fields) => ({
  name: text('name')(record),
  qty: figure('qty', 'quantity')(record),
  from: text('from')(record),
  cost: figure('cost')(record),
});

/**
 * Nests the full inspection and procurement readers but only the short request and asset.
 * workRequest and maintenanceAsset both list orders, so the full versions here would lead back to
 * this reader.
 */
export const workOrder = recordReader('order', {
  number: text('number'),
  round: figure('round'),
  kind: code('kind'),
  serviceDue: text('serviceDue'),
  title: text('title'),
  scope: text('scope'),
  location: text('location'),
  priority: code('priority'),
  trade: text('trade'),
  status: code('status'),
  overdue: flag('overdue'),
  assigned: many(worker, 'assigned'),
  contractor: text('contractor'),
  plannedDate: day('plannedDate'),
  plannedStart: text('plannedStart'),
  estimatedHours: number('estimatedHours'),
  safety: text('safety'),
  attachments: many(file, 'attachments'),
  issuedAt: text('issuedAt', 'createdAt'),
  issuedByName: person('issuedByName'),
  startedAt: text('startedAt'),
  workRequestId: reference('workRequestId', 'request'),
  request: part(requestName, 'request', 'workRequest'),
  inspection: part(inspection, 'inspection'),
  procurementId: reference('procurementId', 'procurement'),
  procurement: part(procurement, 'procurement'),
  /** All of which something has come for the job; `procurement` is the newest. */
  procurements: many(procurement, 'procurements'),
  assetId: reference('assetId', 'asset'),
  asset: part(assetName, 'asset'),
  workDone: text('workDone'),
  doneByName: person('doneByName', 'doneBy'),
  completedAt: text('completedAt', 'finishedAt'),
  hours: number('hours'),
  recordedByName: person('recordedByName'),
  // Written as a function because the four flags sit one level down, under recordsUpdated, while
  // the other fields are read from the order itself.
  recordsUpdated: (record: Fields) => {
    const updated = inside(record.recordsUpdated);
    // Builds a flag reader for the name and applies it to the nested record straight away.
    const is = (name: string) => flag(name)(updated);
    return { asset: is('asset'), drawings: is('drawings'), manuals: is('manuals'), paper: is('paper') };
  },
  partsUsed: many(partUsed, 'partsUsed'),
  invoices: many(file, 'invoices'),
  otherCost: number('otherCost'),
  totalCost: number('totalCost'),
  cancelReason: text('cancelReason'),
  history: many(historyItem, 'history'),
  savedHere: text('savedHere'),
});
export type MaintenanceWorkOrder = RecordBy<typeof workOrder>;

/**
 * The widest record: it holds the inspections, purchases and orders of all rounds, cancelled ones
 * too, and leaves the choice to its users. presentParts narrows them by round and status, while
 * requestSteps looks at the whole lists. The field requestedBy can give both the id in requestedBy
 * and, if it carries a person, the name in requestedByName.
 */
export const workRequest = recordReader('request', {
  number: text('number'),
  /** What is still broken after the work goes the same road again; what belongs to it carries the same number. */
  round: figure('round'),
  receivedAt: text('receivedAt', 'createdAt', '_createdAt'),
  location: text('location'),
  departmentName: text('departmentName'),
  description: text('description'),
  requestedBy: reference('requestedBy', 'requestedById'),
  requestedByName: person('requestedByName', 'requestedBy'),
  contact: text('contact'),
  source: code('source'),
  priority: code('priority'),
  trade: text('trade'),
  status: code('status'),
  stage: code('stage'),
  /** When the present stage began. */
  since: text('since'),
  progress: text('progress'),
  withWho: text('withWho'),
  pastTarget: flag('pastTarget'),
  pastInspect: flag('pastInspect'),
  /** Until when it should be done. */
  dueAt: text('dueAt'),
  assetId: reference('assetId', 'asset'),
  asset: part(assetName, 'asset'),
  attachments: many(file, 'attachments'),
  triagedAt: text('triagedAt'),
  triagedByName: person('triagedByName'),
  completedAt: text('completedAt'),
  confirmedAt: text('confirmedAt'),
  confirmedByName: person('confirmedByName'),
  confirmation: code('confirmation'),
  /** What the requester found still wrong after the work. */
  problem: text('problem'),
  problemAt: text('problemAt'),
  cancelReason: text('cancelReason'),
  inspections: many(inspection, 'inspections'),
  procurements: many(procurement, 'procurements'),
  orders: many(workOrder, 'orders', 'workOrders'),
  history: many(historyItem, 'history'),
  savedHere: text('savedHere'),
});
/**
 * The type behind the request steps and the road; requestPeriod picks just three of its fields.
 */
export type MaintenanceRequest = RecordBy<typeof workRequest>;

/** What a work order for a request begins with. */
export const readTemplate = (record: Fields) => ({
  title: text('title')(record),
  location: text('location')(record),
  scope: text('scope')(record),
  estimatedHours: number('estimatedHours')(record),
  request: part(requestName, 'request')(record),
  inspection: part(inspection, 'inspection')(record),
  materials: many(itemLine, 'materials')(record),
  waitsForParts: flag('waitsForParts')(record),
  procurement: part(recordReader('procurement', { number: text('number') }), 'procurement')(record),
});
/**
 * Comes from a plain function and not from recordReader, so the template lists no _id of its own.
 * Its purchase is cut down to the number.
 */
export type WorkOrderTemplate = ReturnType<typeof readTemplate>;

/**
 * Workers and contractor are both read, as on a work order, and nothing here makes one exclude the
 * other.
 */
export const servicingPlan = recordReader('plan', {
  assetId: reference('assetId', 'asset'),
  asset: part(assetName, 'asset'),
  work: text('work'),
  frequency: code('frequency'),
  frequencyLabel: text('frequencyLabel'),
  nextDue: day('nextDue'),
  assigned: many(worker, 'assigned'),
  contractor: text('contractor'),
});
export type ServicingPlan = RecordBy<typeof servicingPlan>;

/**
 * Plans and orders are added after the spread, so they would win over a field of the same name in
 * the shared map.
 */
export const maintenanceAsset = recordReader('asset', {
  ...asset,
  plans: many(servicingPlan, 'plans'),
  orders: many(workOrder, 'orders', 'workOrders'),
});
export type MaintenanceAsset = RecordBy<typeof maintenanceAsset>;

/**
 * onOrder keeps only the number and status of the purchase, enough to show that the part is
 * already being bought without reading all its lines.
 */
export const storePart = recordReader('part', {
  name: text('name'),
  trade: text('trade'),
  // A part without a unit is counted as "each"; an item line has no such fallback and keeps its
  // unit as read.
  unit: (record: Fields) => text('unit')(record) || 'each',
  balance: figure('balance', 'inStore'),
  reorderAt: figure('reorderAt', 'reorderLevel'),
  reorderQty: number('reorderQty'),
  unitCost: number('unitCost'),
  store: text('store'),
  supplierId: reference('supplierId', 'supplier'),
  /** The purchase that it is on already. */
  onOrder: part(recordReader('procurement', { number: text('number'), status: code('status') }), 'onOrder'),
});
export type StorePart = RecordBy<typeof storePart>;

/**
 * The quantity is what moved and balanceAfter the stock that resulted; the latter is read from the
 * record and not worked out here.
 */
export const stockMovement = recordReader('movement', {
  at: text('at', 'createdAt'),
  type: code('type'),
  quantity: figure('quantity', 'qty'),
  balanceAfter: number('balanceAfter'),
  reference: text('reference'),
});
export type StockMovement = RecordBy<typeof stockMovement>;

export const reportSchedule = recordReader('schedule', {
  report: text('report'),
  cadence: code('cadence'),
  at: text('at'),
  // Goes through textsIn, so the recipients may come as a list or as one text with commas.
  recipients: (record: Fields) => textsIn(record.recipients),
  dayOfWeek: number('dayOfWeek'),
  dayOfMonth: number('dayOfMonth'),
});

/**
 * Minutes are kept as they come; a target of 90 means an hour and a half, and turning it into
 * words is left to the caller.
 */
const priorityTarget = (record: Fields) => ({
  key: code('key')(record),
  hint: text('hint')(record),
  /** Minutes from the report until somebody has looked, and until it is done. */
  inspectMins: number('inspectMins')(record),
  completeMins: number('completeMins')(record),
});
export type PriorityTarget = ReturnType<typeof priorityTarget>;

/**
 * Accepts any value because readBootstrap hands over whatever stands under settings. Three fields
 * get a fallback: the currency becomes "K", autoCloseDays becomes 3, and an empty time zone
 * becomes undefined. Since || also replaces zero, a setting of 0 days reads as 3. The approval
 * limit and the figures for quotes have no fallback, so their users must allow for a missing one.
 */
export function readSettings(value: unknown) {
  const settings = inside(value);
  // Both groups are opened once, so that their fields can be read like those of the settings
  // themselves. Of the emails, monthly and reminder are lists while copyTo is a single text.
  const [quotes, emails] = [inside(settings.quotes), inside(settings.emails)];
  return {
    liveAt: text('liveAt')(settings),
    timeZone: text('timeZone', 'timezone')(settings) || undefined,
    currency: text('currency')(settings) || 'K',
    trades: textsIn(settings.trades),
    locations: textsIn(settings.locations),
    approvalLimit: number('approvalLimit')(settings),
    approverIds: textsIn(settings.approverIds),
    quotes: { above: number('above')(quotes), count: number('count')(quotes) },
    priorities: many(priorityTarget, 'priorities')(settings),
    emails: {
      monthly: textsIn(emails.monthly),
      reminder: textsIn(emails.reminder),
      copyTo: asText(emails.copyTo),
    },
    autoCloseDays: number('autoCloseDays')(settings) || 3,
    prefixes: Object.fromEntries(
      Object.entries(inside(settings.prefixes)).map(([key, prefix]) => [key, asText(prefix)]),
    ),
  };
}
export type MaintenanceSettings = ReturnType<typeof readSettings>;

/** What the server says of the workshop and of the person as they sign in. */
export function readBootstrap(record: Fields) {
  // Only the user and the places are nested in the answer; workers, administrators, suppliers,
  // numbers and steps are read from the top level.
  const [user, places] = [inside(record.user), inside(record.places)];
  // The numbers are passed on unconverted, and their Partial type obliges a caller to allow for a
  // missing entry. The three kinds of place go through textsIn, so each may be a list or a text
  // with commas.
  return {
    user: {
      id: text('id', '_id')(user),
      name: person('name', 'displayName')(user),
      isSupervisor: flag('isSupervisor')(user),
      isApprover: flag('isApprover')(user),
    },
    settings: readSettings(record.settings),
    places: {
      departments: textsIn(places.departments),
      wards: textsIn(places.wards),
      other: textsIn(places.other),
    },
    workers: many(worker, 'workers')(record),
    admins: many(named, 'admins')(record),
    suppliers: many(named, 'suppliers')(record),
    numbers: inside(record.numbers) as Readonly<Partial<Record<string, string>>>,
    steps: many((step: Fields) => ({ key: text('key')(step), done: flag('done')(step) }), 'steps')(record),
  };
}
export type MaintenanceBootstrap = ReturnType<typeof readBootstrap>;

/**
 * Kind and id are enough to say what an attention item points to; the record itself is not
 * included.
 */
const link = (record: Fields) => ({ kind: text('kind')(record), id: text('id', '_id')(record) });

/**
 * Reads the home page in one go. Its rows have a reader of their own with only the listed columns,
 * so they are not full MaintenanceRequest records and lack the inspections, orders and round that
 * requestSteps and roadOf need.
 */
export function readDashboard(record: Fields) {
  const figures = inside(record.counts);
  // The open figure is a sum: with 2 pending and 5 open the page gets 7. The count of pending
  // requests is not passed on separately.
  return {
    today: day('today')(record),
    counts: {
      newSince: figure('newSince')(figures),
      emergency: figure('emergency')(figures),
      open: figure('pending')(figures) + figure('open')(figures),
      pastTarget: figure('pastTarget')(figures),
      completedWeek: figure('completedWeek')(figures),
      byStage: counts(figures.byStage),
    },
    rows: many(
      recordReader('request', {
        number: text('number'),
        location: text('location'),
        departmentName: text('departmentName'),
        description: text('description'),
        priority: code('priority'),
        stage: code('stage'),
        stageStatus: code('stageStatus'),
        pastTarget: flag('pastTarget'),
        withWho: text('withWho'),
      }),
      'rows',
    )(record),
    attention: many(
      (item: Fields) => ({
        text: text('text')(item),
        tone: code('tone')(item),
        link: part(link, 'link')(item),
      }),
      'attention',
    )(record),
    servicing: many(
      recordReader('plan', {
        // Here the asset is reduced to a text, its nested name or else the plain value, unlike the
        // record that a ServicingPlan holds under the same field.
        asset: (plan: Fields) => text('asset.name', 'asset')(plan),
        work: text('work'),
        nextDue: day('nextDue'),
        contractor: text('contractor'),
      }),
      'servicing',
    )(record),
    partsLow: many(storePart, 'partsLow')(record),
  };
}
export type MaintenanceHome = ReturnType<typeof readDashboard>;

/** Rows of a register, with how many it has of each state. */
export const readRegister = <Row>(list: (answer: unknown) => Row[], answer: unknown) => {
  // The counts may lie under data or at the top: { data: { counts: { open: 4 }, total: 9 } } and
  // the same without data give the same result.
  const record = isRecord(answer) && isRecord(answer.data) ? answer.data : inside(answer);
  // The list reader gets the whole answer and finds the rows itself. A missing count becomes 0,
  // but a missing total is not turned into 0, so a caller can tell an unknown total from an empty
  // register.
  return { rows: list(answer), counts: counts(record.counts), total: asNumber(record.total) };
};

/** What an import of assets would do, or did. */
export const readImport = (record: Fields) => ({
  count: figure('count')(record),
  problems: textsIn(Array.isArray(record.problems) ? record.problems : []),
  preview: many(
    (row: Fields) => ({
      name: text('name')(row),
      location: text('location')(row),
      trade: text('trade')(row),
      serial: text('serial')(row),
    }),
    'preview',
  )(record),
});
/**
 * The problems are read only from a real array: given a single text, textsIn would cut a sentence
 * into pieces at its commas.
 */
export type AssetImport = ReturnType<typeof readImport>;
