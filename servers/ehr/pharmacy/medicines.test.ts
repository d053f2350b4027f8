/*
 * Runs the pharmacy service against a sample world and checks what each act leaves behind, both
 * through the service's own reads and in the raw 'ehr' records. Each test gets a new world from
 * the setup hook, signed in as the pharmacist, and switches person where the act calls for
 * another. The controlled drug tests compare two figures for the same morphine: the quantity on
 * the shelf and the running balance of the register. Refusals are compared by code, so a test can
 * tell one reason from another. Within a test the steps build on each other, so their order
 * matters.
 */
import { beforeEach, expect, test } from 'vitest';
import { pharmacyBillingRowOf } from '#areas/pharmacy/money/billingRows';
import { invoiceSheetOf } from '#areas/pharmacy/money/invoiceSheet';
import { interventionOf } from '#areas/pharmacy/safety/profileRows';
import { medicineIndicationsService as guidelines } from '#areas/pharmacy/services/medicineIndicationsService';
import { pharmacyErrorCode } from '#areas/pharmacy/services/pharmacyErrors';
import { pharmacyService as service } from '#areas/pharmacy/services/pharmacyService';
import { patientNumber } from '#core/display/names';
import { asNumber, type Fields, idOf } from '#core/kit/answers';
import type { TestWorld } from '#servers/kit/testWorld';
import { SAMPLE_PASSWORD } from '#servers/sample/people';
import { sampleCode } from '#servers/sample/pharmacyStock';
import { startWork, workAs } from '#ui/testing/startWork';

/**
 * Reassigned before each test, so helpers must read it when called and not keep a copy.
 */
let world: TestWorld;

const as = (person: string) => workAs(world, person);
/**
 * Turns success and refusal into one comparable value: 'done', the pharmacy's own error code, or
 * the status when there is no such code. That is why some expectations are words and one is 422.
 */
const codeOf = async (attempt: Promise<unknown>) =>
  attempt.then(
    () => 'done',
    (error: unknown) => pharmacyErrorCode(error) || (error as { status?: number }).status,
  );
/**
 * Gets a new token at each call by verifying the password of a second person. The default suits
 * tests signed in as the pharmacist; where the senior pharmacist acts, another name has to be
 * passed.
 */
const witness = async (person = 'seniorpharmacist') =>
  (await service.witnessVerify(person, SAMPLE_PASSWORD)).witnessToken;

beforeEach(async () => {
  ({ world } = await startWork('pharmacist'));
});

/**
 * Finds the medicine by its sample code and hands back its id with a function that counts the
 * shelf anew, so a figure taken before an act can be set against one taken after.
 */
const morphine = async () => {
  const { rows } = await service.getMovements({ limit: 1 });
  expect(rows).toBeDefined();
  const stock = (await world.records('ehr', 'pharmacy-stock')).filter(
    each => each.drugCode === sampleCode('Morphine', '10 mg'),
  );
  return { medicineId: String(stock[0]!.medicineId), held: () => shelf() };
};
/**
 * Adds up every stock record with the morphine code, so a new batch counts as well. With 20 in one
 * record and 7 in another it gives 27; with no record, 0.
 */
const shelf = async () =>
  (await world.records('ehr', 'pharmacy-stock'))
    .filter(each => each.drugCode === sampleCode('Morphine', '10 mg'))
    .reduce((sum, each) => sum + Number(each.quantity), 0);
/**
 * Takes the first entry found for the medicine, which is its latest balance because the log comes
 * newest first. The limit must be wide enough to reach an entry of this medicine.
 */
const balance = async (medicineId: string) => {
  const { rows } = await service.getControlledLogs({ limit: 2000 });
  return asNumber(rows.find(each => each.medicineId === medicineId)?.runningBalance);
};

// The shelf goes from before to before - 3 with the supply, then to before - 2 once the entry is
// corrected to 2; the register takes the same steps.
test('what is booked out of the safe leaves the shelf; a correction is a second entry', async () => {
  const { medicineId, held } = await morphine();
  const before = await held();
  const start = (await balance(medicineId))!;
  const entry = { medicineId, quantityDispensed: 3, movementType: 'supply', patientName: 'Mary Kila' };
  expect(await codeOf(service.createControlledLog(entry))).toBe('WITNESS_REQUIRED');
  // A single space must count as no name. The witness is supplied here so that the refusal can
  // come from the name alone.
  const nameless = { ...entry, patientName: ' ', witnessToken: await witness() };
  await expect(service.createControlledLog(nameless)).rejects.toThrow('Say for whom it is');
  const made = (await service.createControlledLog({ ...entry, witnessToken: await witness() })) as {
    data: Fields;
  };
  expect([await held(), await balance(medicineId)]).toEqual([before - 3, start - 3]);

  const id = idOf(made.data);
  // Even with a witness the quantity of an entry cannot be edited, so the token does not change
  // the answer.
  const change = { quantityDispensed: 2, witnessToken: await witness() };
  expect(await codeOf(service.updateControlledLog(id, change))).toBe('FIELD_NOT_EDITABLE');
  // The correction states the whole right quantity, not the difference: 2 in place of 3 puts one
  // back.
  const correction = { correctedQuantityDispensed: 2, reason: 'Counted twice' };
  await service.correctRegisterEntry(id, { ...correction, witnessToken: await witness() });
  expect([await held(), await balance(medicineId)]).toEqual([before - 2, start - 2]);
  // Newest first: the correction points to the entry it replaces, and the voided entry keeps its
  // 3, so the register still shows what was first written.
  const { rows } = await service.getControlledLogs({ limit: 5 });
  expect(rows.slice(0, 2)).toMatchObject([
    { correctsLogId: id, quantityDispensed: 2 },
    { isVoided: true, quantityDispensed: 3 },
  ]);

  // The register now expects start - 2, so counting start - 3 is one short. The discrepancy is
  // counted minus expected, and a shortage opens an investigation.
  const counted = await service.createControlledCount({ medicineId, countedQuantity: start - 3 });
  expect(counted).toMatchObject({ expectedBalance: start - 2, discrepancy: -1 });
  expect((await service.getInvestigations()).rows[0]).toMatchObject({ medicineId, status: 'open' });
});

test('shelf and register of a controlled drug move together, whatever is done', async () => {
  const { medicineId, held } = await morphine();
  const stock = (await world.records('ehr', 'pharmacy-stock')).find(each => each.medicineId === medicineId)!;
  // Shelf minus register. It need not be zero in the sample data; it has to stay the same through
  // every act.
  const apart = async () => (await held()) - (await balance(medicineId))!;
  const [start, first] = [await apart(), await held()];
  // Returns a function instead of making the entry, so the witness is asked when the act runs and
  // not while the table is built.
  const enter = (movementType: string, quantityDispensed: number) => async () =>
    service.createControlledLog({
      medicineId,
      movementType,
      quantityDispensed,
      witnessToken: await witness(),
    });
  // Each act comes with the change it should make to the shelf. They run in this order on one
  // world, so each starts from what the last one left; quantities are given as positive numbers
  // and the movement type decides the direction.
  const acts: Record<string, [act: () => Promise<unknown>, change: number]> = {
    'a receipt': [enter('receipt', 9), 9],
    'what came back': [enter('return', 1), 1],
    'what was spilt': [enter('wastage', 2), -2],
    'an adjustment': [enter('adjustment', 1), 1],
    'a write-off': [
      async () =>
        service.createWriteOff({
          medicineId,
          quantity: 2,
          reason: 'damaged',
          witnessToken: await witness(),
        }),
      -2,
    ],
    'a delivery': [
      () => {
        const { medicineName, strength, drugCode, dosageForm, category } = stock;
        // The delivery repeats the identity of the stock at hand, drug code included, so the shelf
        // total picks up the new batch.
        const product = { medicineId, medicineName, strength, drugCode, dosageForm, category };
        return service.addStock({
          ...product,
          isControlledDrug: true,
          batchNumber: 'NEW',
          expiryDate: '2099-01-31',
          quantity: 7,
        } as never);
      },
      7,
    ],
    'a count that the register takes over': [
      async () => {
        const countedQuantity = (await balance(medicineId))! - 3;
        // Counted by two people, the same three are missing once.
        const count = () => service.createControlledCount({ medicineId, countedQuantity });
        // The counts are made one after the other, since the later one has to replace the earlier.
        // Investigations are then matched by count id and not by their place in the list.
        const counts = [idOf(await count()), idOf(await count())];
        const { rows } = await service.getInvestigations();
        const [former, open] = counts.map(id => rows.find(({ countId }) => countId === id));
        // The roles are swapped for the closing: the senior pharmacist closes and the pharmacist
        // witnesses. The pharmacist is signed in again afterwards because the next acts use the
        // default witness.
        await as('seniorpharmacist');
        const closing = async () => ({
          outcome: 'adjusted',
          findings: 'Broken',
          witnessToken: await witness('pharmacist'),
        });
        // Closing the later count as adjusted takes the three off. The earlier one must then be
        // refused, or the same loss would be booked twice, as -6 instead of -3.
        await service.closeInvestigation(idOf(open), await closing());
        expect(await codeOf(service.closeInvestigation(idOf(former), await closing()))).toBe('COUNTED_AGAIN');
        await as('pharmacist');
      },
      -3,
    ],
  };
  // Added after the table so that it runs last, as the keys keep the order in which they were
  // added.
  acts['a quantity changed by one person, taken for no controlled drug first'] = [
    async () => {
      // Either change alone needs a witness: dropping the controlled mark would otherwise open the
      // way to changing the quantity unwitnessed.
      for (const changes of [{ isControlledDrug: false }, { quantity: 1 }])
        expect(await codeOf(service.updateStock(idOf(stock), changes))).toBe('WITNESS_REQUIRED');
      // This call goes through, but the quantity sent along must not reach the shelf; the expected
      // change is 0.
      await service.updateMedicineUom(medicineId, { isControlledDrug: false, quantity: 1 });
    },
    0,
  ];
  // Kept as a running total, so an act that moves too much also shows in the acts after it. The
  // name stands in both arrays to tell which act failed.
  let expected = first;
  for (const [name, [act, change]] of Object.entries(acts)) {
    await act();
    expected += change;
    expect([name, await held(), await apart()]).toEqual([name, expected, start]);
  }
});

test('what was noted of a count or an override is read in the audit trail, with whose medicine it was', async () => {
  const { medicineId } = await morphine();
  const medicineName = 'Morphine 10 mg';
  const count = { medicineId, medicineName, countedQuantity: 1, notes: 'By torchlight' };
  await service.createControlledCount(count);
  const { rows: queue } = await service.getPendingDispensing({ limit: 1 });
  // The defaults let an empty queue unpack without an error here; the test then stops at the next
  // line, where an order id is needed.
  const [{ patient, lines: [line] = [] } = {}] = queue;
  await service.acknowledgeOverride(line!.orderId, 'Spoken with the ward');
  const { rows } = await service.getReportsAuditTrail({ page: 1, limit: 500 });
  expect(rows).toContainEqual(expect.objectContaining({ eventType: 'count', detail: 'By torchlight' }));
  expect(rows).toContainEqual(
    expect.objectContaining({ detail: 'Spoken with the ward', patientName: patient, orderId: line!.orderId }),
  );
});

// The authoriser and the witness must be different people. The first attempt has the senior
// pharmacist as both and is refused; the second has the assistant as witness and passes.
test('two people besides each other stand behind a destruction', async () => {
  const { medicineId } = await morphine();
  const senior = await service.witnessVerify('seniorpharmacist', SAMPLE_PASSWORD);
  const destruction = {
    medicineId,
    quantity: 1,
    denaturingMethod: 'kit',
    authorisedBy: senior.witnessUserId,
    authoriserToken: senior.witnessToken,
  };
  expect(await codeOf(service.createCdDestruction({ ...destruction, witnessToken: await witness() }))).toBe(
    422,
  );
  const assistant = await witness('pharmacyassistant');
  // Again a token of the senior pharmacist, because it has to belong to the person named in
  // authorisedBy.
  const fresh = await witness();
  expect(
    await codeOf(
      service.createCdDestruction({ ...destruction, witnessToken: assistant, authoriserToken: fresh }),
    ),
  ).toBe('done');
});

test('a month is summed up as the book has it', async () => {
  const { rows } = await service.getRegulatoryReturns({ page: 1, limit: 20 });
  expect(rows).toHaveLength(6);
  const { summaryData } = await service.getRegulatoryReturn(idOf(rows[0]));
  const { byMedicine } = summaryData as { byMedicine: Record<string, Record<string, number>> };
  const sums = Object.values(byMedicine);
  // Makes sure there are enough medicines to check, as the loop below would pass on an empty
  // summary.
  expect(sums.length).toBeGreaterThan(15);
  // The closing balance must follow from the movements: opening 20, receipts 10, returns 1,
  // supplies 5 and wastage 2 must close at 24.
  for (const { openingBalance, receipts, returns, supplies, wastage, closingBalance } of sums)
    expect(openingBalance! + receipts! + returns! - supplies! - wastage!).toBe(closingBalance);
});

test('a sale is covered by the payers of the latest quote, paid and claimed once', async () => {
  // Dates are compared as text, which works for year-first dates: '1989-12-31' comes before
  // '1990', '1990-01-01' does not.
  const patient = (await world.records('ehr', 'patients')).find(each => String(each.dateOfBirth) < '1990')!;
  const stock =
    (await world.records('ehr', 'pharmacy-stock')).find(
      each => !each.isControlledDrug && Number(each.quantity) > 30 && String(each.expiryDate) > '2030',
    ) ?? (await service.getStockInventory({ limit: 50 })).rows.find(each => Number(each.quantity) > 60)!;
  const patientId = idOf(patient);
  await service.addToCart(String(stock.medicineId), 10, patientId);
  const cart = await service.getCart(patientId);
  const [scheme] = await service.getPayerSchemes();
  // The unit price is worked back from the cart, so that ten units in the quote come to the same
  // total as the sale.
  const items = [{ medicineId: String(stock.medicineId), quantity: 10, unitPrice: cart.total! / 10 }];
  const vitamin = (await world.records('ehr', 'pharmacy-stock')).find(each =>
    String(each.medicineName).startsWith('Vitamin'),
  );
  // Quoted first on purpose: nothing of it is covered, so if the checkout took this quote and not
  // the later one, the payer's share would be wrong.
  const excluded = [{ medicineId: String(vitamin?.medicineId), quantity: 10, unitPrice: 3 }];
  // Nor does the scheme pay their tax.
  expect(
    await service.getCoverageQuote({ patientId, schemeIds: [idOf(scheme)], items: excluded }),
  ).toMatchObject({ coveredAmount: 0, exclusions: [{}] });
  await service.getCoverageQuote({ patientId, schemeIds: [idOf(scheme)], items });
  // No payer is passed here; the checkout finds the latest quote by itself. Tax is zero so that
  // the balance is simply the cart total less the covered part, such as 50 - 40 = 10.
  const { orderId } = await service.billingCheckout({ patientId, paymentMethod: 'cash', taxPercentage: 0 });
  const id = String(orderId);
  const invoice = await service.getInvoice(id);
  const [payer] = await service.getInvoicePayers(idOf(invoice));
  expect(Number(invoice.balanceAmount)).toBeCloseTo(Number(cart.total) - Number(payer!.coveredAmount), 2);

  const cash = { paymentMethod: 'cash' };
  // Too large an amount is refused, not cut down to the balance. Without an amount the whole
  // balance is paid, which is why a further payment finds nothing due.
  expect(await codeOf(service.payInvoice(id, { ...cash, amount: 99_999 }))).toBe('AMOUNT_EXCEEDS_BALANCE');
  await service.payInvoice(id, { ...cash, notes: 'Paid by her aunt' });
  expect(await codeOf(service.payInvoice(id, cash))).toBe('ALREADY_PAID');

  const batch = (await service.createClaimBatch({ schemeId: idOf(scheme) })) as { data: Fields };
  expect(batch.data.claims).toContainEqual(
    expect.objectContaining({ invoiceNumber: invoice.invoiceNumber, amount: payer!.coveredAmount }),
  );
  // The claim is already in the first batch, so a second batch for the same scheme is refused.
  expect(await codeOf(service.createClaimBatch({ schemeId: idOf(scheme) }))).toBe('DUPLICATE');
  expect(await service.submitClaimBatch(idOf(batch.data))).toMatchObject({ status: 'submitted' });
  await service.refundInvoice(idOf(invoice), 'Came back unopened');
  // The row is built from the invoice as read before payment, while the sheet also gets a new
  // reading, which brings in the refund and the payment note.
  const row = pharmacyBillingRowOf(invoice);
  expect(invoiceSheetOf(await service.getInvoice(id), row)).toMatchObject({
    status: 'refunded',
    closedBecause: 'Came back unopened',
    payments: [{ notes: 'Paid by her aunt' }],
  });
});

test('2,000 medicines are tried without a change, then taken in as they were tried', async () => {
  await as('admin');
  const rows = Array.from({ length: 2_000 }, (_, at) => ({
    genericName: `Medicine ${at}`,
    strength: '5 mg',
  }));
  // Row 7 repeats row 6, so 2,000 rows hold 1,999 different medicines and one duplicate. The
  // nameless row added for the trial is the one invalid.
  rows[7] = { ...rows[6]! };
  const trial = await service.importFacilityDrugsCsv([...rows, { genericName: '' }], true);
  expect(trial.summary).toEqual({ add: 1_999, update: 0, unchanged: 0, duplicate: 1, invalid: 1 });
  // Looks for the last of the rows, so finding it after the import shows that the list was taken
  // in to its end.
  const held = async () =>
    (await world.records('ehr', 'facility-drugs')).filter(each => each.genericName === 'Medicine 1999')
      .length;
  expect(await held()).toBe(0);
  await service.importFacilityDrugsCsv(rows, false);
  expect(await held()).toBe(1);
  // Capitals and the space in the strength make no difference: 'medicine 5' with '5mg' is the same
  // drug as 'Medicine 5' with '5 mg'.
  expect(await codeOf(service.createFacilityDrug({ genericName: 'medicine 5', strength: '5mg' }))).toBe(
    'DUPLICATE_DRUG',
  );
  // The list has it under its brand.
  const unbranded = { genericName: 'Paracetamol', strength: '500 mg', dosageForm: 'tablet' };
  expect(await codeOf(service.createFacilityDrug(unbranded))).toBe('DUPLICATE_DRUG');
});

test('guidelines with a diagnosis that nobody knows are told by their row', async () => {
  await as('admin');
  const good = { genericName: 'Paracetamol', icdCode: 'R50', dosePerKg: '15', doseUnit: 'mg' };
  // Two faults in one row, an unknown diagnosis and a dose that is no number, give one error entry
  // with two messages. Its row is '3' because the heading counts as row 1. The good row is still
  // created.
  const bad = { ...good, icdCode: 'Q99.99', dose: 'much' };
  const { created, errors } = await guidelines.importMedicineIndications([good, bad]);
  expect([created, errors.map(({ row }) => row), errors[0]?.errors.length]).toEqual([1, ['3'], 2]);
});

test('every figure and list of the pharmacy has something to show', async () => {
  await as('seniorpharmacist');
  const sections = ['safety', 'service', 'inventory', 'financial', 'clinical'] as const;
  for (const name of sections)
    expect(Object.keys(await service.getReportSection(name)).length).toBeGreaterThan(2);
  const lists = [
    service.getAntimicrobialRequests(),
    service.getMedicationIssues(),
    service.getReportsAuditTrail({ page: 1, limit: 500 }),
    service.getClaimBatches(),
    service.getRemittances(),
    service.getBillingList(),
    service.getCdDestructions(),
  ];
  for (const { rows } of await Promise.all(lists)) expect(rows.length).toBeGreaterThan(1);
  expect((await service.getInterventions()).length).toBeGreaterThan(1);
  expect(
    (await service.getCompoundingFormulas()).length + (await service.getCompoundingBatches()).length,
  ).toBe(11);
  const today = new Date().toISOString();
  // Thirty days back, at 86,400,000 milliseconds a day.
  const startDate = new Date(Date.now() - 30 * 86_400_000).toISOString();
  expect((await service.getRevenueChartData({ startDate, endDate: today })).length).toBeGreaterThan(10);
  await as('pharmacist');
  // The same section leaves out the billed figure when the pharmacist asks for it.
  expect(await service.getReportSection('financial')).not.toHaveProperty('billed');
});

test('a refused antimicrobial is heard by whoever looks after its patient now; a stopped one asks nobody', async () => {
  // An active inpatient stay with a bed and a doctor, so there is someone who looks after the
  // patient now.
  const stay = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'IPD' && each.status === 'active' && each.bedId && each.doctorId,
  )!;
  const { patientId, facilityId, doctorId } = stay;
  const ordered = { kind: 'medication', medicationName: 'Meropenem', patientId, facilityId };
  // The pending order names a doctor other than the one of the stay, which lets the test tell the
  // two apart. The second order is already discontinued.
  await world.put('ehr', 'orders', [
    { _id: 'refused', ...ordered, status: 'pending', doctorId: 'gone home' },
    { _id: 'stopped', ...ordered, status: 'discontinued' },
  ]);
  const asked = { medicineName: 'Meropenem', status: 'requested', requestedBy: 'gone home', facilityId };
  await world.put('ehr', 'formulary-approvals', [
    { _id: 'r1', ...asked, orderId: 'refused' },
    { _id: 'r2', ...asked, orderId: 'stopped' },
  ]);
  await as('seniorpharmacist');
  await service.decideAntimicrobialRequest('r1', { approve: false, decisionNotes: 'Use gentamicin' });
  const told = (await world.records('ehr', 'notifications')).filter(
    ({ title }) => title === 'Request not approved',
  );
  // The refusal goes to the doctor of the current stay, not to the person who asked, and carries
  // the reason.
  expect(told).toContainEqual(
    expect.objectContaining({
      recipientUserId: doctorId,
      message: expect.stringContaining('Use gentamicin'),
    }),
  );
  const refused = (await world.records('ehr', 'orders')).find(({ _id }) => _id === 'refused');
  expect(refused, 'for the list of its doctor').toMatchObject({ approvalNotes: 'Use gentamicin' });
  // Approving is refused too, since the order behind this request no longer runs.
  await expect(service.decideAntimicrobialRequest('r2', { approve: true })).rejects.toThrow('was stopped');
});

test('what a review advises reaches the prescriber and stays with the course, which gets no end by it', async () => {
  // Patient and facility are borrowed from an existing approval, so the new course belongs to a
  // patient the world knows.
  const [someone] = await world.records('ehr', 'formulary-approvals');
  const { patientId, facilityId } = someone!;
  const course = { medicineName: 'Meropenem', status: 'approved', requestedBy: 'doctor-1' };
  await world.put('ehr', 'formulary-approvals', [{ _id: 'endless', ...course, patientId, facilityId }]);
  const notes = 'Give it by mouth from tomorrow';
  await service.reviewAntimicrobialCourse('endless', { outcome: 'continue', notes });
  const { rows } = await service.getAntimicrobialRequests({ limit: 500 });
  // The advice is kept as a review on the course, and the stop date stays empty: 'continue' must
  // not set an end.
  expect(rows.find(({ id }) => id === 'endless')).toMatchObject({
    stopDate: '',
    reviews: [{ outcome: 'continue', notes, by: 'Joseph Mek' }],
  });
  expect(await world.records('ehr', 'notifications')).toContainEqual(
    expect.objectContaining({
      recipientUserId: 'doctor-1',
      patientId,
      message: expect.stringMatching(/^\w+ .+: Meropenem: continue. Give it by mouth/),
    }),
  );
});

test('an intervention names its patient as now, with the number that namesakes do not share', async () => {
  const [first] = await world.records('ehr', 'pharmacy-interventions');
  // Stored under the id the intervention already points to, so the new name can show up only if
  // the patient is looked up at reading time.
  await world.put('ehr', 'patients', [
    { _id: String(first!.patientId), fullName: 'Mary Kila', mrn: 'MRN-77' },
  ]);
  const rows = (await service.getInterventions()).map(interventionOf);
  const shown = rows.find(({ id }) => id === first!._id);
  expect([shown?.patient, patientNumber(shown?.person ?? {})]).toEqual(['Mary Kila', 'MRN-77']);
});

// Using 4 ampoules in a batch must lower shelf and register by 4 each, with no separate register
// entry made by the test.
test('a controlled drug that goes into a preparation leaves the register too', async () => {
  const { medicineId, held } = await morphine();
  const [shelfBefore, before] = [await held(), (await balance(medicineId))!];
  const part = { medicineId, medicineName: 'Morphine 10 mg' };
  const formula = { name: 'Morphine gel', ingredients: [{ ...part, quantity: 4, unit: 'ampoules' }] };
  await service.createCompoundingFormula(formula);
  const made = (await service.getCompoundingFormulas()).find(({ name }) => name === formula.name);
  // The formula says what is needed; the batch says which lot it came from and how much was really
  // used.
  const lot = { ...part, lotNumber: 'L1', expiryDate: '2099-01-31', quantityUsed: 4 };
  await service.createCompoundingBatch({ formulaId: idOf(made), ingredients: [lot] });
  expect([await held(), await balance(medicineId)]).toEqual([shelfBefore - 4, before - 4]);
});

test('an import says what it would do to a restriction, also by a second entry of the same name', async () => {
  await as('admin');
  // Copies a restricted drug and gives it a name of its own, so the import rows below meet this
  // one entry.
  await world.put('ehr', 'facility-drugs', [
    {
      ...(await world.records('ehr', 'facility-drugs')).find(each => each.formularyStatus === 'restricted'),
      _id: 'x',
      genericName: 'Testomycin',
      strength: '1 g',
      dosageForm: 'injection',
      brandName: '',
    },
  ]);
  // The first row matches the entry and lifts its restriction. The second writes strength and form
  // differently and counts as a new drug beside it. The third only adds a brand and stays
  // restricted, so there is nothing to warn of.
  const rows = [
    { genericName: 'Testomycin', strength: '1 g', dosageForm: 'injection', status: 'formulary' },
    { genericName: 'Testomycin', strength: '1g', dosageForm: 'inj' },
    {
      genericName: 'Testomycin',
      strength: '1 g',
      dosageForm: 'injection',
      brandName: 'T',
      status: 'restricted',
    },
  ];
  const trial = await service.importFacilityDrugsCsv(rows, true);
  expect(trial.rows?.map(({ reason }) => reason)).toEqual([
    'Testomycin 1 g will no longer be restricted.',
    'Testomycin 1g is added beside a restricted one of that name.',
    '',
  ]);
});
