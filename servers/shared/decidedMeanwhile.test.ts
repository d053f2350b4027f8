/*
 * Plays through what happens when two people work on the same record: one opens it, a colleague
 * changes it, and the act of the first is refused once, then accepted when sent again. `ACTS`
 * holds a scenario for each act, and the single test below runs them all in the same order:
 * prepare the record, open it, change it, press twice. `open` reads through the services of the
 * screens and returns the press as a function, so the state it read is older than the colleague's
 * change. The records live in `world`, which is started anew before each test.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { bloodBankService } from '#areas/laboratory/services/bloodBankService';
import { imagingRequestsService } from '#areas/laboratory/services/imagingRequestsService';
import { labRequestsService } from '#areas/laboratory/services/labRequestsService';
import { radiologyPortalService } from '#areas/laboratory/services/radiologyPortalService';
import { pharmacyService } from '#areas/pharmacy/services/pharmacyService';
import { stockProcurementApi } from '#areas/pharmacy/services/stockProcurementApi';
import { referralsService } from '#areas/referrals/services/referralsService';
import { rosterService } from '#areas/staff/services/rosterService';
import { operatingTheatresService } from '#areas/theatre/services/operatingTheatresService';
import { levelAuthorityService } from '#core/access/policyServices';
import { setAuthToken } from '#core/http/apiClient';
import { isChangedMeanwhile } from '#core/http/decisions';
import { type Fields, idOf } from '#core/kit/answers';
import { setLisTokenProvider } from '#core/lab/labSession';
import type { Held, ServerName, TestWorld } from '#servers/kit/testWorld';
import { harbour } from '#servers/sample/facilities';
import { sampleCode } from '#servers/sample/pharmacyStock';
import { startPage } from '#ui/testing/startWork';

let world: TestWorld;
beforeEach(async () => {
  world = await startPage();
  // The token provider is set outside `world`, so a new world does not clear it; without this the
  // next test would inherit the laboratory sign-in.
  onTestFinished(() => setLisTokenProvider(null));
});

/**
 * Fractions and negative numbers work too: `inDays(-0.7)` is 16.8 hours ago. Calls in `first` and
 * `since` run once as the file loads, those inside `open` when the test gets there.
 */
const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();

/**
 * `first` is laid over the record before it is opened, `since` after that. `since` has to change
 * something that the act compares, otherwise the first press goes through and the test fails.
 */
interface Act {
  as: string;
  server?: ServerName;
  table: string;
  /** The state of the record as it is opened; some have none. */
  status?: string;
  /**
   * Narrows the choice where the status alone does not tell whether the act is possible.
   */
  fits?: (record: Held) => boolean;
  first?: Fields;
  /** What a colleague does to it before the act is sent. */
  since: Fields;
  /** Reads the record as its screen does, and answers what its button sends. */
  open: (id: string) => Promise<() => Promise<unknown>>;
}

/**
 * Each key completes the title of its test, after the word "whoever".
 */
const ACTS: Record<string, Act> = {
  'moves an examination': {
    as: 'radiographer',
    table: 'imaging-requests',
    status: 'scheduled',
    since: { scheduledAt: inDays(3) },
    async open(id) {
      // Both presses send this same `known`, so the second one has to succeed although it still
      // carries the old state.
      const known = await imagingRequestsService.getRequestById(id);
      return () => imagingRequestsService.scheduleRequest(id, { scheduledAt: inDays(1) }, known);
    },
  },
  'enters that nobody came for an examination': {
    as: 'radiographer',
    table: 'portal-items',
    status: 'scheduled',
    since: { scheduledAt: inDays(3) },
    async open(id) {
      const known = await radiologyPortalService.getPortalRequest(id);
      return () => radiologyPortalService.markPortalNoShow(id, known);
    },
  },
  'rejects a sample': {
    as: 'scientist',
    server: 'lis',
    table: 'requests',
    status: 'sample_collected',
    since: { specimenRejectedAt: inDays(0) },
    // The colleague's rejection leaves the status at `sample_collected`, so comparing the status
    // alone would not notice it.
    async open(id) {
      const known = await labRequestsService.getById(id);
      return () => labRequestsService.rejectSpecimen(id, { condition: 'hemolyzed' }, known);
    },
  },
  'discards a bag of blood': {
    as: 'doctor',
    table: 'blood-bank/units',
    status: 'available',
    since: { status: 'reserved' },
    async open(id) {
      // The limit has to reach the chosen unit: if it is not in the list, `known` is undefined and
      // the act carries no earlier state.
      const known = (await bloodBankService.getUnits({ limit: 500 })).rows.find(unit => unit._id === id);
      return () => bloodBankService.updateUnitStatus(id, 'discarded', known);
    },
  },
  'moves an operation': {
    as: 'superadmin',
    table: 'theatre-bookings',
    status: 'scheduled',
    first: { scheduledStart: inDays(40) },
    since: { scheduledStart: inDays(42) },
    async open(id) {
      const known = await operatingTheatresService.getBookingById(id);
      // Three different times keep the steps apart: day 40 as opened, day 42 from the colleague,
      // day 44 from this act.
      const time = { scheduledStart: inDays(44), durationMinutes: 30 };
      return () => operatingTheatresService.rescheduleBooking(id, time, known);
    },
  },
  'gives a referral to somebody': {
    as: 'doctor',
    table: 'referrals',
    status: 'received',
    since: { assigneeName: 'Anna Wari' },
    async open(id) {
      const known = await referralsService.getById(id);
      const [person] = await world.records('ehr', 'staff');
      return () => referralsService.act(id, { action: 'assign', assigneeId: person!._id }, known);
    },
  },
  'delegates a referral': {
    as: 'doctor',
    table: 'referrals',
    status: 'received',
    since: { assigneeName: 'Anna Wari' },
    async open(id) {
      const { rows } = await referralsService.getInbox({ scope: 'facility', page: 1, limit: 100 });
      const known = rows.find(row => idOf(row) === id);
      const [person] = await world.records('ehr', 'staff');
      return () => referralsService.delegate(id, { doctorId: person!._id }, known!);
    },
  },
  'changes what another hospital may read': {
    as: 'doctor',
    table: 'referrals',
    status: 'accepted',
    fits: ({ referredFromFacility, referredToFacility, channel }) =>
      referredFromFacility === harbour._id && referredToFacility !== harbour._id && channel !== 'external',
    first: { requestedScope: { preset: 'episode', includeSensitive: ['hiv_sti'] } },
    since: { requestedScope: { preset: 'episode' } },
    // The preset is "episode" before and after the colleague's change; only the sensitive part
    // goes. The comparison therefore has to look at the whole scope.
    async open(id) {
      const known = await referralsService.getHistory(id);
      return () => referralsService.changeHistoryScope(id, { preset: 'minimum' }, false, known);
    },
  },
  'hands out a medicine': {
    as: 'pharmacist',
    table: 'orders',
    status: 'confirmed',
    fits: ({ prescriptionId }) => Boolean(prescriptionId),
    first: { quantityPrescribed: 20, drugCode: sampleCode('Aspirin', '100 mg'), strength: '100 mg' },
    since: { totalDispensed: 5 },
    // Nothing is fetched here: `dispensed: 0` plays the screen opened before the colleague handed
    // out 5. The second press then brings the total to 15 of the 20 prescribed, so the amount
    // itself is no reason to refuse.
    async open(orderId) {
      const drugCode = sampleCode('Aspirin', '100 mg');
      const record = { orderId, drugCode, drugName: 'Aspirin', unit: 'tablet', dispensedBy: '' };
      const part = { ...record, quantityOrdered: 20, quantityDispensed: 10, allergyOverrideReason: 'x' };
      return () => pharmacyService.dispense(part, { dispensed: 0 });
    },
  },
  "changes a facility's level": {
    as: 'platform',
    table: 'facility-features',
    fits: ({ _id }) => _id === harbour._id,
    since: { levelCode: 'L1', levelLabel: 'Aid post' },
    async open(id) {
      const { rows } = await levelAuthorityService.listFacilities({ limit: 100 });
      const known = rows.find(({ _id }) => _id === id);
      const lower = { levelScheme: 'PNG_NHSS', serviceLevel: 2 };
      return () => levelAuthorityService.changeLevel(id, lower, 'Ward closed', undefined, known);
    },
  },
  'corrects the times of a shift': {
    as: 'headnurse',
    table: 'roster-attendance',
    fits: ({ clockInAt, clockOutAt, outcome }) => Boolean(clockInAt && clockOutAt && !outcome),
    first: { clockInAt: inDays(-1), clockOutAt: inDays(-0.7) },
    since: { clockOutAt: inDays(-0.6), correctedBy: 'Anna Wari' },
    async open(id) {
      // Times are recorded by slot, not by the id of the attendance, so the slot is looked up
      // first. The period has to include that slot, or `known` is undefined.
      const { slotId } = (await world.records('ehr', 'roster-attendance')).find(({ _id }) => _id === id)!;
      const period = { from: inDays(-60).slice(0, 10), to: inDays(1).slice(0, 10) };
      const known = (await rosterService.getAttendance(period)).find(row => row.slotId === slotId)!;
      // Only the end of the shift is sent: 12 hours ago, against 16.8 as opened and 14.4 as the
      // colleague corrected it.
      const times = { reason: 'Forgot to clock out', clockOutAt: inDays(-0.5) };
      return () => rosterService.recordAttendanceTimes(String(slotId), times, known);
    },
  },
  'notes whom they told of a critical value': {
    as: 'scientist',
    server: 'lis',
    table: 'results',
    fits: ({ isCritical, notifiedAt }) => isCritical === true && !notifiedAt,
    since: { notifiedAt: inDays(-0.1), notifiedTo: 'Anna Wari' },
    async open(id) {
      const requestId = String(
        (await world.records('lis', 'results')).find(({ _id }) => _id === id)!.requestId,
      );
      // `fits` chose a result nobody had been told of, so `notifiedAt` is empty here, and that
      // emptiness is the state the act sends along.
      const { notifiedAt } = (await labRequestsService.getResults(requestId)).find(({ _id }) => _id === id)!;
      const notice = { notifiedTo: 'Ward 3', method: 'phone', notifiedAt: inDays(0) };
      return () => labRequestsService.notifyDoctorCritical(id, notice, { requestId, notifiedAt });
    },
  },
  'agrees to an order of the pharmacy': {
    as: 'seniorpharmacist',
    table: 'purchase-orders',
    status: 'awaiting_approval',
    since: { lines: [{ id: 'x', drugCode: 'x', medicineName: 'Aspirin', quantityOrdered: 9_000 }] },
    // The order still awaits approval after the colleague's change; only its lines differ. Whoever
    // approves must not agree to quantities they have not seen.
    async open(id) {
      const known = (await stockProcurementApi.listPurchaseOrders({ limit: 100 })).rows.find(
        order => order.id === id,
      );
      return () => stockProcurementApi.approvePurchaseOrder(id, known);
    },
  },
  'extends a course of an antimicrobial': {
    as: 'pharmacist',
    table: 'formulary-approvals',
    status: 'approved',
    first: { stopDate: inDays(2).slice(0, 10) },
    since: { stopDate: inDays(5).slice(0, 10) },
    // The act sends a number of days, not a date. Opened with day 2, three more days mean day 5;
    // after the colleague has moved the end to day 5, the same three days would mean day 8.
    async open(id) {
      const { rows } = await pharmacyService.getAntimicrobialRequests({ limit: 100 });
      const known = rows.find(request => request.id === id);
      return () =>
        pharmacyService.reviewAntimicrobialCourse(id, { outcome: 'continue', extendDays: 3 }, known);
    },
  },
};

test.each(Object.entries(ACTS))(
  'whoever %s after a colleague has changed it is told first',
  async (_, act) => {
    const { as, server = 'ehr', table, status, fits, first, since, open } = act;
    const { token, facilityId } = await world.signIn(as, server);
    // The two servers take their sign-in by different ways, so the token goes only to the one
    // whose table is tested.
    if (server === 'lis') setLisTokenProvider(() => token);
    else setAuthToken(token);
    // Without an id this picks a record to work on, with one it reads that record again. If no
    // sample record fits, the destructuring below throws and the test stops there.
    const held = async (id?: string) => {
      const rows = await world.records<Held>(server, table);
      if (id) return rows.find(row => row._id === id)!;
      const inState = rows.filter(row => (!status || row.status === status) && (!fits || fits(row)));
      // A pharmacy also works for the hospitals that have chosen it.
      return (inState.find(row => isHere(row, facilityId)) ?? inState[0])!;
    };
    const { _id: id, ...record } = await held();
    await world.put(server, table, [{ ...record, _id: id, ...first }]);
    const press = await open(id);
    // `first` is spread again so that `since` is the only difference from what was opened. This
    // has to wait for `open`, or the act would already know the change.
    await world.put(server, table, [{ ...record, _id: id, ...first, ...since }]);

    await expect(press()).rejects.toSatisfy(isChangedMeanwhile);
    // The refused press must have left the colleague's change in place.
    expect(await held(id)).toMatchObject(since);
    // Pressing again is the answer to what they were told.
    await press();
    // At least one of the fields named here must have another value now, which shows that the
    // second press was carried out. What it wrote is not checked.
    expect(await held(id)).not.toMatchObject({ ...record, ...first, ...since });
  },
);

/**
 * A referral belongs to the facility that receives it, even if another one is noted as
 * `facilityId`; a record that names no facility fits everywhere. A referral sent elsewhere is
 * therefore not "here" for its sender, and is used only if no other record in the right state is.
 */
const isHere = ({ facilityId, referredToFacility }: Held, own: string) =>
  referredToFacility ? referredToFacility === own : !facilityId || facilityId === own;
