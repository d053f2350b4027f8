/*
 * Takes a fault from the nurse's report through inspection, purchase and repair, with a store of
 * two parts beside it. Each run of an act moves one thing one step on, so the whole road needs
 * many runs by maintenance, nurses and an admin. Marks end up in descriptions, notes, work done
 * and references, where the first two promises count them. The promises also add up the store from
 * its movements and hold purchases against the approvals that were given. LIMIT and IN_STORE serve
 * both the morning records and these sums, so the two sides stay in step.
 */
import { mayStart } from '#areas/maintenance/jobs/jobRules';
import type { ProcurementRequest } from '#areas/maintenance/services/maintenanceRecords';
import { MOST, maintenanceService } from '#areas/maintenance/services/maintenanceService';
import type { Act, DayPart } from '../dayPart';

/**
 * A line without a price counts as nothing in totalOf.
 */
interface Line {
  qty: number;
  received: number;
  unitPrice: number | null;
}
interface Purchase {
  _id: string;
  number: string;
  status: string;
  lines: Line[];
}
interface Movement {
  partId: string;
  type: string;
  quantity: number;
  reference: string;
}

/**
 * Above this total a purchase needs somebody's agreement; the morning sets it as approvalLimit and
 * the last promise checks against it.
 */
const LIMIT = 500;
/**
 * The opening balance is written without a movement, so the sum of a part has to start from this
 * number.
 */
const IN_STORE = 40;
const PARTS = ['Tap washer', 'Door lock'].map((name, at) => ({ _id: `part-${at}`, id: `part-${at}`, name }));

const requests = async () => (await maintenanceService.listRequests({ limit: MOST })).rows;
/**
 * Leaves out rows marked savedHere, so the acts work on requests as the server gave them.
 */
const requestIn = async (stages: readonly string[]) =>
  (await requests()).filter(({ stage, savedHere }) => stages.includes(stage) && !savedHere);
const purchases = async (...states: string[]) =>
  (await maintenanceService.listProcurements()).rows.filter(({ status }) => states.includes(status));
/**
 * Jobs still to be done. A job with savedHere 'completed' counts as finished although completedAt
 * is not set yet; other savedHere values do not exclude it.
 */
const jobs = async () =>
  (await maintenanceService.listWorkOrders({ limit: MOST })).rows.filter(
    ({ completedAt, status, savedHere }) =>
      !completedAt && status !== 'cancelled' && savedHere !== 'completed',
  );
/**
 * Lines of 3 at 200 and 2 without a price make 600, which is above LIMIT.
 */
const totalOf = (lines: readonly { qty: number; unitPrice?: number | null }[]) =>
  lines.reduce((sum, { qty, unitPrice }) => sum + qty * (unitPrice ?? 0), 0);

const reports: Act = {
  by: 'nurse',
  often: 2,
  act: ({ press }) =>
    press('report a fault', description =>
      maintenanceService.createRequest(
        { description, location: 'Medical Ward', departmentName: 'Medical Ward', priority: 'routine' },
        description,
      ),
    ),
};

export default {
  // Both parts begin with 40, below their reorderAt of 50, so the store is short from the start.
  morning: ({ facilityId }) => ({
    'maintenance-settings': [
      { _id: facilityId, facilityId, liveAt: new Date().toISOString(), approvalLimit: LIMIT },
    ],
    'maintenance-parts': PARTS.map(part => ({
      ...part,
      facilityId,
      unit: 'each',
      balance: IN_STORE,
      reorderAt: 50,
      reorderQty: 20,
      unitCost: 5,
      trade: null,
      store: null,
      supplierId: null,
    })),
  }),

  acts: {
    'reports a fault': reports,
    'says that it is still broken': {
      by: 'nurse',
      async act({ pick, press, think }) {
        // A repair can be disputed as long as nobody has confirmed it, and not while an earlier
        // answer is still savedHere.
        const done = (await maintenanceService.myRequests('mine')).filter(
          ({ status, confirmedAt, savedHere }) => status === 'completed' && !confirmedAt && !savedHere,
        );
        const request = pick(done);
        if (!request) return;
        await think();
        await press('complain', note => maintenanceService.confirm(request, { fixed: false, note }, note));
      },
    },
    'has it looked at': {
      by: 'maintenance',
      often: 3,
      async act({ dice, pick, press, think, user }) {
        const request = pick(await requestIn(['request', 'inspection']));
        if (!request) return;
        // A new request is only triaged in this run, to the person acting as inspector. A later
        // run, by then at the stage 'inspection', does the rest. Triage is not pressed, so it
        // leaves no deed.
        if (request.stage === 'request')
          return maintenanceService.triage(request, { priority: 'urgent', inspectorId: user.user.id });
        // The list does not serve for this; the request is read whole, and its last inspection is
        // the one to complete.
        const inspection = (await maintenanceService.getRequest(request._id)).inspections.at(-1);
        if (!inspection || inspection.savedHere) return;
        await think();
        const outcome = dice.chance(0.5) ? 'procurement' : 'work_order';
        // One or two taps cost 200 or 400 and stay within LIMIT; three cost 600 and need an
        // approval.
        const materials = [{ name: 'Tap', qty: 1 + dice.below(4), unitPrice: 200 }];
        await press('inspect', findings =>
          maintenanceService.completeInspection(
            inspection._id,
            { findings, scope: 'New', outcome, materials },
            findings,
          ),
        );
      },
    },
    'buys parts': {
      by: 'maintenance',
      often: 4,
      async act({ dice, pick, press, think }) {
        const purchase = pick(await purchases('draft', 'returned', 'awaiting_approval', 'approved'));
        if (!purchase) return;
        // The whole purchase is needed for its lines and its revision, and both are read before
        // the pause.
        const whole = await maintenanceService.getProcurement(purchase._id);
        await think();
        // Now and then the quantities change, even on a purchase that is already approved. The
        // revision that was read goes back with the new lines. This tests whether an agreement for
        // one sum can be used for another.
        if (dice.chance(0.25)) {
          const lines = whole.lines.map(line => ({ ...line, qty: 1 + dice.below(5) }));
          const body = { kind: 'materials', lines, revision: whole.revision };
          return maintenanceService.updateProcurement(whole._id, body);
        }
        // An approved purchase is ordered; one in another status is sent on for approval.
        if (whole.status === 'approved')
          return press('order', supplierName =>
            maintenanceService.orderProcurement(whole, { supplierId: null, supplierName }),
          );
        return maintenanceService.sendProcurement(whole);
      },
    },
    'approves a purchase': {
      by: 'admin',
      often: 2,
      async act({ dice, pick, press, think }) {
        const purchase = pick(await maintenanceService.approvals());
        if (!purchase) return;
        await think();
        // The total is the one seen before the pause. The promise accepts an agreement for exactly
        // this sum, so a later change of the lines is not covered by it.
        await press(
          'approve a purchase',
          note => maintenanceService.decideProcurement(purchase, { approve: dice.chance(0.8), note }),
          { id: purchase._id, total: purchase.total },
        );
      },
    },
    'takes goods in': {
      by: 'maintenance',
      often: 3,
      async act({ dice, pick, press, think }) {
        const purchase = pick(await purchases('ordered', 'part_received'));
        const whole: ProcurementRequest | undefined =
          purchase && (await maintenanceService.getProcurement(purchase._id));
        // Takes the first line with something outstanding; a purchase without such a line is
        // passed over.
        const line = whole?.lines.find(({ qty, received }) => received < qty);
        if (!whole || !line || whole.savedHere) return;
        // At least one and at most what is outstanding: with 5 ordered and 2 received, between 1
        // and 3.
        const received = 1 + dice.below(line.qty - line.received);
        await think();
        await press(
          'take goods in',
          note => maintenanceService.receiveGoods(whole, [{ id: line.id, received }], note),
          { id: whole._id, received },
        );
      },
    },
    'orders more for the store': {
      by: 'maintenance',
      act: ({ dice }) => maintenanceService.reorder(dice.pick(PARTS)._id),
    },
    'repairs something': {
      by: 'maintenance',
      often: 4,
      async act({ dice, pick, press, think }) {
        const request = pick(await requestIn(['work_order']));
        const order = pick(await jobs());
        // Without an open job a waiting request always gets one; if there are both, chance decides
        // between issuing and working.
        if (request && (!order || dice.chance(0.5)))
          return maintenanceService.issue({
            title: 'Repair',
            location: 'Ward',
            priority: 'routine',
            workRequestId: request._id,
          });
        if (!order) return;
        if (mayStart(order) && dice.chance(0.4)) return maintenanceService.startJob(order, 'Started');
        await think();
        // Parts used in a repair leave the store as well, so the promise on the balance covers
        // repairs and not just parts taken out by hand.
        const partsUsed = [{ partId: dice.pick(PARTS)._id, qty: 1 + dice.below(3) }];
        await press('repair', workDone =>
          maintenanceService.completeJob(order._id, { workDone, partsUsed, force: true }, workDone),
        );
      },
    },
    'takes parts out': {
      by: 'maintenance',
      act: ({ dice, press }) =>
        press('take a part out', reference =>
          maintenanceService.move(
            { partId: dice.pick(PARTS)._id, type: 'issued', quantity: 1 + dice.below(2), reference },
            reference,
          ),
        ),
    },
  },

  promises: {
    'each fault, complaint and repair is there once': {
      async broken({ records, deeds, once }) {
        const history = await records<{ summary: string }>('maintenance-history');
        // Finds the first mark in each history line that begins with the given words; other lines,
        // and lines without a mark, add nothing. 'Received m4x1' gives 'm4x1'. The promise depends
        // on how these summaries begin.
        const marks = (words: string) =>
          history.flatMap(
            ({ summary }) => (summary.startsWith(words) ? /m-?\d+x\d+/.exec(summary) : null) ?? [],
          );
        const faults = await records<{ description: string }>('maintenance-requests');
        const orders = await records<{ workDone?: string; requestId?: string; round?: number }>(
          'maintenance-orders',
        );
        // A repair is known by request and round, so 'r1 1' and 'r1 2' may stand side by side,
        // while 'r1 1' twice is reported. Jobs without a request are left out.
        const roads = orders.flatMap(({ requestId, round }) => (requestId ? `${requestId} ${round}` : []));
        return [
          ...once(
            deeds('report a fault'),
            faults.map(({ description }) => description),
          ),
          ...once(deeds('complain'), marks('Still a problem')),
          ...once(deeds('take goods in'), marks('Received')),
          ...once(
            deeds('repair'),
            orders.map(({ workDone }) => workDone),
          ),
          ...roads.filter((road, at) => roads.indexOf(road) < at).map(road => `${road} is repaired twice`),
        ];
      },
    },
    'the store of parts adds up': {
      async broken({ records, deeds, once }) {
        const movements = await records<Movement>('maintenance-movements');
        const parts = await records<{ _id: string; balance: number }>('maintenance-parts');
        // Issued quantities are taken off and other types are added. From 40, an issue of 2 and a
        // receipt of 20 give 58, and the stored balance must say the same.
        const sumOf = (id: string) =>
          movements
            .filter(({ partId }) => partId === id)
            .reduce((sum, { type, quantity }) => sum + (type === 'issued' ? -quantity : quantity), IN_STORE);
        return [
          ...once(
            deeds('take a part out'),
            movements.map(({ reference }) => reference),
          ),
          ...parts
            .filter(({ _id, balance }) => balance !== sumOf(_id))
            .map(({ _id, balance }) => `${_id} has ${balance}, not ${sumOf(_id)}`),
        ];
      },
    },
    'nothing is ordered for more than was approved, and no more comes than was ordered': {
      async broken({ records, deeds }) {
        // An unclear answer counts as agreement, because the approval may have been stored
        // although the person never heard so.
        const agreed = deeds('approve a purchase').filter(({ told }) => told !== 'refused');
        return (await records<Purchase>('maintenance-procurements')).flatMap(purchase => {
          const { _id, number, status, lines } = purchase;
          const total = totalOf(lines);
          // For a purchase of 600 there must be a deed with the same id and the total 600. If its
          // lines come to 800 afterwards, that deed no longer helps.
          const isAgreed =
            total <= LIMIT || agreed.some(({ facts }) => facts.id === _id && facts.total === total);
          // A draft, or a purchase still waiting for approval, may have any total.
          const isSpent = ['approved', 'ordered', 'part_received', 'received'].includes(status);
          // Compared line by line, so too much of one thing is not hidden by too little of
          // another.
          const tooMany = lines.some(({ qty, received }) => received > qty);
          return [
            ...(isSpent && !isAgreed ? [`${number} is ${status} for ${total}, and nobody agreed`] : []),
            ...(tooMany ? [`${number} has more than was ordered`] : []),
          ];
        });
      },
    },
  },
} satisfies DayPart;
