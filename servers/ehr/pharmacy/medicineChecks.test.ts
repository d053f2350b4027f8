import { beforeAll, beforeEach, expect, test } from 'vitest';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import { medicationOrdersService as orders } from '#areas/pharmacy/services/medicationOrdersService';
import { overrideOf, SOLD_DESPITE } from '#areas/pharmacy/services/medicineChecks';
import { pharmacyService } from '#areas/pharmacy/services/pharmacyService';
import { isOneOf, MEDICINE_CLASSES } from '#core/clinical/medicineClasses';
import { medicineFactsOf } from '#core/clinical/medicineFacts';
import { apiClient } from '#core/http/apiClient';
import { addDays, today } from '#core/kit/dates';
import type { TestWorld } from '#servers/kit/testWorld';
import { sampleDrugs } from '#servers/sample/formulary';
import { catalogue } from '#servers/sample/medicineCodes';
import { startWork, workAs } from '#ui/testing/startWork';

let world: TestWorld;
let patientId = '';
let facilityId = '';

beforeAll(async () => {
  ({ world } = await startWork('doctor'));
  ({ facilityId } = await world.signIn('doctor'));
  return () => world.close();
});

beforeEach(async () => {
  await workAs(world, 'doctor');
  const [patient] = await world.put('ehr', 'patients', [
    {
      // Somebody else in each test: what a namesake is allergic to is asked about.
      firstName: crypto.randomUUID(),
      lastName: 'Hane',
      fullName: 'Ruth Hane',
      gender: 'female',
      dateOfBirth: '1956-03-11',
      facilityId,
      currentFacilityIds: [facilityId],
      isActive: true,
      isDeceased: false,
      allergies: [],
    },
  ]);
  patientId = String(patient!._id);
});

const order = (medicationName: string, more: object = {}) => ({
  patientId,
  facilityId,
  medicationName,
  name: medicationName,
  kind: 'medication',
  orderType: 'Rx',
  dosage: '5',
  dosageUnit: 'mg',
  route: 'oral',
  frequency: 'once_daily',
  status: 'active',
  createdAt: new Date().toISOString(),
  prescribedAt: new Date().toISOString(),
  ...more,
});
const taken = async (...lines: object[]) =>
  (await world.put('ehr', 'orders', lines)).map(({ _id }) => String(_id));
const said = async (medicationName: string) =>
  (await orders.checkWarnings({ patientId, medicationName })).map(({ message }) => message).join(' ');

const CASES: [string, () => Promise<unknown>, string][] = [
  [
    'an allergy that was recorded since',
    () => world.put('ehr', 'allergies', [{ patientId, allergen: 'Enalapril', status: 'active' }]),
    'allergy',
  ],
  [
    'an allergy in the record that they had before they came without a name',
    () =>
      world.put('ehr', 'patients', [
        { _id: patientId, nationalId: 'N77' },
        { _id: 'before', nationalId: 'N77', allergies: ['Enalapril'] },
      ]),
    'allergy',
  ],
  [
    'an allergy that somebody has written into a form',
    async () => {
      const asked = { code: 'told', label: 'Allergies', type: 'text', section: 'history' };
      const versions = [{ version: 1, sections: [{ key: 'history', title: 'History' }], fields: [asked] }];
      const form = { formCode: 'CF_TELLS', version: 1, patientId, facilityId };
      await world.put('ehr', 'custom-forms', [{ _id: 'tells', formCode: 'CF_TELLS', versions }]);
      const submittedAt = new Date().toISOString();
      await world.put('ehr', 'custom-form-entries', [{ ...form, submittedAt, data: { told: 'Enalapril' } }]);
    },
    'allergy',
  ],
  [
    'a pregnancy that was found since',
    () =>
      world.put('ehr', 'pregnancies', [
        { patientId, status: 'active', ancVisits: [], estimatedDeliveryDate: addDays(today(), 120) },
      ]),
    'pregnancy',
  ],
  ['a medicine that must not meet it', () => taken(order('Spironolactone')), 'interaction'],
  [
    'a critical result that nobody has noted',
    () =>
      world.put('ehr', 'critical-results', [
        { patientId, facilityId, testName: 'Potassium', value: '6.9', unit: 'mmol/L' },
      ]),
    'critical result',
  ],
];

test.each(CASES)('a paused medicine goes on against %s only with a reason', async (_, happens, why) => {
  const paused = {
    status: 'paused',
    pausedFrom: 'confirmed',
    allergyOverrideReason: 'As before',
    overrideAcknowledgedAt: new Date().toISOString(),
  };
  const [id = ''] = await taken(order('Enalapril', paused));
  await happens();
  await expect(orders.update(id, { status: 'active' })).rejects.toThrow(`Refused for a`);
  await expect(orders.update(id, { status: 'active' })).rejects.toThrow(why);
  await orders.update(id, { status: 'active', ...overrideOf('Told her, she agrees') });
  const goesOn = (await world.records('ehr', 'orders')).find(each => each._id === id);
  expect(goesOn).toMatchObject({ status: 'confirmed' });
  expect(goesOn, 'the pharmacist reads the new reason').not.toHaveProperty('overrideAcknowledgedAt');
});

test('whoever prescribes is asked about an allergy that nobody has named, and refused nothing for it', async () => {
  const asked = { code: 'any', label: 'Any allergies?', type: 'boolean', section: 'history' };
  const versions = [{ version: 1, sections: [{ key: 'history', title: 'History' }], fields: [asked] }];
  await world.put('ehr', 'custom-forms', [{ _id: 'any', formCode: 'CF_ANY', versions }]);
  const entry = { formCode: 'CF_ANY', version: 1, patientId, facilityId, data: { any: true } };
  await world.put('ehr', 'custom-form-entries', [{ ...entry, submittedAt: new Date().toISOString() }]);
  const warnings = await orders.checkWarnings({ patientId, medicationName: 'Amoxicillin' });
  expect(warnings).toMatchObject([{ severity: 'warning', message: 'Has an allergy that nobody has named.' }]);
  // Whoever hands it out works at a place of its own.
  await workAs(world, 'pharmacist');
  expect(await said('Amoxicillin')).toMatch('Has an allergy that nobody has named.');
});

test('of an allergy that was written down twice the graver reaction counts', async () => {
  const entry = { patientId, allergen: 'Penicillin', status: 'active' };
  await world.put('ehr', 'allergies', [{ ...entry, reaction: 'Rash', severity: 'mild' }]);
  expect(await said('Ceftriaxone')).not.toMatch(/allergy/i);
  await world.put('ehr', 'allergies', [
    { ...entry, reaction: 'Swollen lips', severity: 'severe' },
    { ...entry, reaction: 'Rash', severity: 'mild' },
  ]);
  expect(await said('Ceftriaxone')).toMatch(/penicillin/i);
});

test('so it does where it stands in another record of the same person', async () => {
  await world.put('ehr', 'patients', [
    { _id: patientId, nationalId: 'N79' },
    { _id: 'graver', nationalId: 'N79' },
  ]);
  const entry = { allergen: 'Penicillin', status: 'active' };
  await world.put('ehr', 'allergies', [
    { ...entry, patientId, reaction: 'Rash', severity: 'mild' },
    { ...entry, patientId: 'graver', reaction: 'Anaphylaxis', severity: 'severe' },
  ]);
  expect(await said('Ceftriaxone')).toMatch(/penicillin/i);
});

test('an allergy that was disproved here no longer warns from another record of the same person', async () => {
  const [{ firstName = '' } = {}] = (
    await world.records<{ _id: string; firstName: string }>('ehr', 'patients')
  ).filter(({ _id }) => _id === patientId);
  const namesake = { firstName, lastName: 'Hane', gender: 'female', dateOfBirth: '1956-03-11', facilityId };
  await world.put('ehr', 'patients', [
    { _id: patientId, nationalId: 'N78' },
    { _id: 'numbered', nationalId: 'N78', allergies: ['Penicillin'] },
    { ...namesake, _id: 'namesake', isActive: true, allergies: ['penicillins: rash'] },
  ]);
  expect(await said('Amoxicillin')).toMatch(/^Penicillin allergy/);
  const ended = { patientId, allergen: 'Penicillin', status: 'ended', endedAt: new Date().toISOString() };
  await world.put('ehr', 'allergies', [ended]);
  expect(await said('Amoxicillin')).not.toMatch(/allergy/);
  // Somebody there has seen it since.
  await world.put('ehr', 'allergies', [
    {
      patientId: 'numbered',
      allergen: 'Penicillin',
      status: 'active',
      updatedAt: new Date(Date.now() + 1000).toISOString(),
    },
  ]);
  expect(await said('Amoxicillin')).toMatch(/^Penicillin allergy/);
});

test('who prescribes reads of a dose that no running order tells of, in theatre or once only', async () => {
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();
  const [id = ''] = await taken(
    order('Ibuprofen', {
      dosage: '400',
      frequency: 'stat',
      administeredAt: minutesAgo(20),
      status: 'completed',
    }),
  );
  await world.put('ehr', 'medication-administrations', [
    { patientId, medicationOrderId: id, status: 'given', actualTime: minutesAgo(20) },
  ]);
  const [booking] = await world.put('ehr', 'theatre-bookings', [
    { patientId, facilityId, status: 'in_progress', actualStartTime: minutesAgo(60), nursingStaff: [] },
  ]);
  await world.put('ehr', 'theatre-anaesthesia', [
    { bookingId: booking!._id, agents: [{ drug: 'Paracetamol', dose: '1 g', route: 'IV', time: '' }] },
  ]);
  expect(await said('Co-codamol 500 mg')).toMatch(/Had paracetamol 1\sg in theatre by \d\d:\d\d/);
  expect(await said('Ibuprofen 400 mg')).toMatch(/Had ibuprofen 400\smg at \d\d:\d\d/);
  expect(await said('Diclofenac 50 mg')).toMatch(/Had ibuprofen/);
  expect(await said('Amlodipine 5 mg')).not.toContain('Had ');
});

test('what speaks against a medicine in the record of the same name and birth date is asked about: it may be theirs', async () => {
  const ada = { firstName: 'Ada', lastName: 'Low', gender: 'unknown', dateOfBirth: '1981-04-02' };
  const before = { ...ada, _id: 'ada before', mrn: 'MRN7', allergies: ['Enalapril'] };
  await world.put('ehr', 'patients', [{ ...ada, _id: 'ada' }, before]);
  const [asked] = await orders.checkWarnings({ patientId: 'ada', medicationName: 'Enalapril' });
  expect(asked?.message).toContain('It stands in the record MRN7');

  const taking = order('Metronidazole', { _id: 'o', patientId: 'ada before', status: 'confirmed' });
  await world.put('ehr', 'orders', [taking]);
  // No prescription tells of what somebody takes against HIV, where the visit was copied from a card.
  await world.put('ehr', 'department-enrolments', [{ _id: 'art', patientId: 'ada before' }]);
  const visitDate = new Date().toISOString().slice(0, 10);
  await world.put('ehr', 'hiv-visits', [{ enrolmentId: 'art', visitDate, regimenCode: 'TLD' }]);
  const against = async (patientId: string, medicationName: string) =>
    (await orders.checkWarnings({ patientId, medicationName }))
      .filter(({ kind }) => kind === 'interaction' || kind === 'allergy')
      .map(({ message }) => message);
  expect(await against('ada', 'Warfarin')).toEqual([
    expect.stringMatching(/^Metronidazole strengthens warfarin.* in the record MRN7/),
  ]);
  expect(await against('ada before', 'Rifampicin')).toEqual([expect.stringContaining('dolutegravir')]);
  const [hidden] = await against('ada', 'Rifampicin');
  expect(hidden).toMatch(/^Rifampicin does not go with another medicine\. .*MRN7/);
});

test('a medicine that a trial of the patient shuts out is asked about, as long as it runs', async () => {
  const warfarin = { id: 'w', type: 'medication', terms: ['Warfarin'], codes: [], activeOnly: true };
  const definition = { inclusionLogic: 'all', inclusion: [], exclusion: [warfarin] };
  const trial = { _id: 'trial', protocolNumber: 'HT-09', status: 'recruiting', studyType: 'interventional' };
  await world.put('ehr', 'research-studies', [
    { ...trial, criteriaVersions: [{ version: 1, status: 'approved', definition }] },
  ]);
  const candidate = { _id: 'c', studyId: 'trial', patientId, stage: 'enrolled' };
  await world.put('ehr', 'research-candidates', [candidate]);
  expect(await said('Warfarin 5 mg')).toContain('In trial HT-09');
  expect(await said('Metformin')).not.toContain('HT-09');
  await world.put('ehr', 'research-candidates', [{ ...candidate, withdrawn: true }]);
  expect(await said('Warfarin 5 mg')).not.toContain('HT-09');
});

test('a gel or eye drops meet nothing that is swallowed, and a tablet does', async () => {
  const met = async (generic: string, form: string) => {
    const { pharmacyMedicineId: medicineId } = sampleDrugs.find(
      ({ genericName, dosageForm }) =>
        genericName.toLowerCase() === generic && dosageForm.toLowerCase().includes(form),
    )!;
    const warnings = await orders.checkWarnings({ patientId, medicationName: generic, medicineId });
    return warnings.filter(({ kind }) => kind === 'interaction').length;
  };
  await taken(order('Enalapril'), order('Furosemide'), order('Aminophylline'));
  expect(await met('diclofenac', 'tablet')).toBe(1);
  expect(await met('diclofenac', 'gel')).toBe(0);
  expect(await met('ciprofloxacin', 'tablet')).toBe(1);
  expect(await met('ciprofloxacin', 'drops')).toBe(0);
  await taken(order('Diclofenac', { dosageForm: 'gel', route: 'topical' }));
  expect(await met('ibuprofen', 'tablet'), 'with enalapril and furosemide alone').toBe(1);
});

test('what was paused before the pharmacy had handed it out is its work again once it goes on', async () => {
  const [id = ''] = await taken(order('Amlodipine', { status: 'paused' }));
  await workAs(world, 'pharmacist');
  await expect(pharmacyService.refillPrescription(id)).rejects.toThrow('until a doctor confirms it');
  await workAs(world, 'doctor');
  await orders.update(id, { status: 'active' });
  await workAs(world, 'pharmacist');
  const { rows } = await pharmacyService.getPendingPrescriptions({ limit: 500 });
  expect(rows.flatMap(({ lines }) => lines.map(({ orderId }) => orderId))).toContain(id);
});

test('a refill asks anew, whatever its prescriber went on against months ago', async () => {
  const [id = ''] = await taken(
    order('Enalapril', { status: 'confirmed', interactionOverrideReason: 'Then' }),
  );
  await taken(order('Spironolactone'));
  await workAs(world, 'pharmacist');
  await expect(pharmacyService.refillPrescription(id)).rejects.toThrow('interaction');
  await pharmacyService.refillPrescription(id, overrideOf('Settled with Dr Ravu'));
  const again = (await world.records('ehr', 'orders')).find(each => each.reorderOf === id);
  expect(again).toMatchObject({ status: 'pending', interactionOverrideReason: 'Settled with Dr Ravu' });
});

test('a refill is taken from now on, though the days of the first order are over', async () => {
  const ago = new Date(Date.now() - 40 * 86_400_000).toISOString();
  const days = { startDate: ago.slice(0, 10), dispensedAt: ago, prescribedAt: ago, duration: 30 };
  const [id = ''] = await taken(order('Amlodipine', { ...days, durationUnit: 'days', status: 'confirmed' }));
  expect(await said('Amlodipine')).toBe('');
  await workAs(world, 'pharmacist');
  await pharmacyService.refillPrescription(id);
  expect(await said('Amlodipine')).toContain('Takes amlodipine already');
});

test('a pharmacy refills a medicine as often as its prescriber has allowed', async () => {
  const allowed = { status: 'confirmed', numberOfRepeatsAllowed: 2 };
  const [id = ''] = await taken(order('Amlodipine', allowed));
  await workAs(world, 'pharmacist');
  await pharmacyService.refillPrescription(id);
  const refill = (await world.records('ehr', 'orders')).find(each => each.reorderOf === id)!;
  await pharmacyService.refillPrescription(String(refill._id));
  for (const each of [id, String(refill._id)])
    await expect(pharmacyService.refillPrescription(each)).rejects.toThrow('No repeats remain');
});

test('a single dose that is on its way still is not refilled', async () => {
  const once = { frequency: 'stat', status: 'confirmed' };
  const [id = ''] = await taken(order('Azithromycin', once));
  await workAs(world, 'pharmacist');
  await expect(pharmacyService.refillPrescription(id)).rejects.toThrow('has not been handed out yet');
  await world.put('ehr', 'orders', [{ _id: id, isDispensed: true }]);
  await pharmacyService.refillPrescription(id);
});

test('what a doctor prescribes anew has refills of its own', async () => {
  const [id = ''] = await taken(order('Amlodipine', { status: 'confirmed', numberOfRepeatsAllowed: 1 }));
  await apiClient.post(`/medications/orders/${id}/reorder`, {});
  const again = (await world.records('ehr', 'orders')).find(each => each.reorderOf === id)!;
  await workAs(world, 'pharmacist');
  await pharmacyService.refillPrescription(id);
  await pharmacyService.refillPrescription(again._id);
  for (const each of [id, again._id])
    await expect(pharmacyService.refillPrescription(each)).rejects.toThrow('No repeats remain');
});

test.each([
  ['doctor', 'discontinued', (id: string) => orders.discontinue(id)],
  ['pharmacist', 'returned', (id: string) => pharmacyService.returnPrescription(id, { reason: 'Allergy' })],
] as const)('a %s who decides against a medicine ends its refill, too', async (role, status, end) => {
  const [id = ''] = await taken(order('Amlodipine', { status: 'confirmed' }));
  await workAs(world, 'pharmacist');
  await pharmacyService.refillPrescription(id);
  await workAs(world, role);
  await end(id);
  expect((await world.records('ehr', 'orders')).find(each => each.reorderOf === id)).toMatchObject({
    status,
  });
});

test('what an instrument has measured wrongly ends no danger', async () => {
  const at = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
  const potassium = { patientId, facilityId, testName: 'Potassium', unit: 'mmol/L' };
  await world.put('ehr', 'critical-results', [
    { ...potassium, value: '6.9', resultedAt: at(5), acknowledgedAt: at(4) },
  ]);
  const measured = { laboratoryId: 'doubted', equipmentId: 'analyser', testId: 'k' };
  await world.put('lis', 'results', [{ _id: 'wrong', ...measured, resultedAt: at(1) }]);
  await world.put('ehr', 'lab-results', [
    { ...potassium, value: '4.1', resultId: 'wrong', resultedAt: at(1) },
  ]);
  const control = { _id: 'failed', ...measured, testName: 'Potassium', targetMean: 4, targetSd: 0.1 };
  const results = [{ value: 9, flagged: true, measuredAt: at(2) }];
  await world.put('lis', 'qc-runs', [
    { ...control, status: 'failed', runDate: addDays(today(), -1), results },
  ]);
  expect(await said('Enalapril')).toContain('Potassium 6.9 mmol/L, and nobody has measured again');
  await world.put('lis', 'qc-runs', [{ _id: 'failed', overridden: true }]);
  expect(await said('Enalapril')).toBe('');
});

test('a pharmacy is asked about dangerous results of the hospital that it serves', async () => {
  const [id = ''] = await taken(order('Enalapril', { status: 'confirmed' }));
  const potassium = { testName: 'Potassium', value: '6.9', unit: 'mmol/L' };
  await world.put('ehr', 'critical-results', [{ patientId, facilityId, ...potassium }]);
  await workAs(world, 'pharmacist');
  await expect(pharmacyService.refillPrescription(id)).rejects.toThrow('Potassium 6.9 mmol/L');
});

test('what is sold against a danger names why, also in the audit trail', async () => {
  await taken(order('Warfarin'));
  await workAs(world, 'pharmacist');
  const stock = (await world.records('ehr', 'pharmacy-stock')).find(
    each => /^ibuprofen/i.test(String(each.medicineName)) && Number(each.quantity) > 5,
  );
  await pharmacyService.addToCart(String(stock!.medicineId), 1, patientId);
  const sell = (notes?: string) =>
    pharmacyService.billingCheckout({ patientId, paymentMethod: 'cash', notes });
  await expect(sell('Pays on Friday')).rejects.toThrow('Ibuprofen strengthens warfarin');
  await sell(`${SOLD_DESPITE}one tablet only`);
  const { rows: trail } = await pharmacyService.getReportsAuditTrail({ page: 1, limit: 500 });
  expect(trail).toContainEqual(
    expect.objectContaining({ eventType: 'override', detail: 'one tablet only', actorName: 'Joseph Mek' }),
  );
});

test('chemotherapy, which has no orders, meets other medicines and open results', async () => {
  const [enrolment] = await world.put('ehr', 'department-enrolments', [
    { patientId, facilityId, status: 'active' },
  ]);
  await world.put('ehr', 'treatment-courses', [
    {
      enrolmentId: enrolment!._id,
      modality: 'chemotherapy',
      regimen: 'Methotrexate weekly',
      status: 'in_progress',
    },
  ]);
  expect(await said('Co-trimoxazole')).toContain(
    'with methotrexate harms the blood cells. Takes methotrexate',
  );
  const uncounted = 'No blood count in the last 30 days';
  expect([await said('Methotrexate'), await said('Azathioprine')]).toEqual([
    expect.stringContaining(uncounted),
    expect.not.stringContaining(uncounted),
  ]);
  const at = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
  const platelets = { patientId, facilityId, testName: 'Platelets', unit: '×10⁹/L' };
  const sodium = { testName: 'Sodium', value: '121', unit: 'mmol/L' };
  const [critical] = await world.put('ehr', 'critical-results', [
    { ...platelets, ...sodium, fields: [sodium, { ...platelets, value: '14' }], resultedAt: at(30) },
  ]);
  expect(await said('Doxorubicin')).toContain('Platelets 14 ×10⁹/L, and nobody has taken note');
  // One doctor has noted it; the next one is about to give the cycle.
  await world.put('ehr', 'critical-results', [{ _id: critical!._id, acknowledgedAt: at(29) }]);
  // The report of the same blood is no second measurement.
  await world.put('lis', 'results', [{ _id: critical!._id, requestId: 'blood count' }]);
  const collectedAt = at(32);
  await world.put('lis', 'samples', [{ requestId: 'blood count', collectedAt }]);
  await world.put('ehr', 'lab-results', [{ ...platelets, value: '14', collectedAt, resultedAt: at(28) }]);
  expect(await said('Doxorubicin')).toContain('Platelets 14 ×10⁹/L, and nobody has measured again');
  const items = [{ name: 'Platelets', result: { value: '180' } }];
  const outside = { patientId, facilityId, createdAt: at(2) };
  const [order] = await world.put('ehr', 'diagnostic-orders', [{ ...outside, items }]);
  expect(await said('Doxorubicin')).not.toContain('Platelets');
  await world.put('ehr', 'diagnostic-orders', [{ _id: order!._id, items: [] }]);
  expect(await said('Doxorubicin')).toContain('Platelets');
  await world.put('ehr', 'lab-results', [{ ...platelets, value: '180', resultedAt: at(1) }]);
  expect(await said('Doxorubicin')).not.toContain('Platelets');
  // Only low for the laboratory, too low for the next cycle.
  await world.put('ehr', 'lab-results', [{ ...platelets, value: 62, resultedAt: at(0) }]);
  expect(await said('Doxorubicin')).toContain('Platelets 62 ×10⁹/L: under 100 a cycle waits');
  expect(await said('Methotrexate')).not.toContain(uncounted);
  expect(await said('Paracetamol')).not.toContain('Platelets');
});

test.each([
  ['Lithium carbonate', 'Lithium level', 0.8, 'No lithium level', 100, 80],
  ['Clozapine', 'Neutrophils', 4.1, 'No count of the white blood cells', 30, 20],
  ['Warfarin', 'INR', 2.4, 'No INR in the last 12 weeks', 90, 60],
])(
  '%s is asked about where nobody has measured in time',
  async (medicine, testName, value, asked, old, young) => {
    const measured = (days: number) => {
      const resultedAt = new Date(Date.now() - days * 86_400_000).toISOString();
      return world.put('ehr', 'lab-results', [{ patientId, facilityId, testName, value, resultedAt }]);
    };
    await measured(old);
    expect(await said(medicine)).toContain(asked);
    await measured(young);
    expect(await said(medicine)).toBe('');
  },
);

test('weak kidneys are heeded also where an outside laboratory has found them', async () => {
  const [id] = await taken(order('Ibuprofen', { dosage: '400', status: 'pending' }));
  await workAs(world, 'pharmacist');
  const issues = async () => {
    const { rows } = await pharmacyService.getPendingPrescriptions({ limit: 500 });
    const row = rows.find(({ lines }) => lines.some(({ orderId }) => orderId === id));
    return JSON.stringify(row?.detectedIssues);
  };
  expect(await issues()).not.toContain('kidneys');
  const items = [{ name: 'Creatinine', status: 'resulted', result: { value: '480', unit: 'µmol/L' } }];
  const createdAt = new Date().toISOString();
  await world.put('ehr', 'diagnostic-orders', [{ patientId, facilityId, items, createdAt }]);
  expect(await issues()).toContain('kidneys');
});

test('a low sugar speaks against insulin until somebody has measured a better one, whoever has noted it', async () => {
  const at = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
  const low = 'Insulin glargine lowers it further';
  const critical = { patientId, facilityId, testName: 'Glucose', value: '2.1', unit: 'mmol/L' };
  await world.put('ehr', 'critical-results', [{ ...critical, resultedAt: at(5), acknowledgedAt: at(4) }]);
  expect(await said('Insulin glargine')).toContain(
    `Glucose 2.1 mmol/L, and nobody has measured again: ${low}`,
  );
  const prick = { patientId, facilityId, kind: 'glucose', unit: 'mg/dL' };
  await world.put('ehr', 'patient-vitals', [{ ...prick, value: 41, recordedAt: at(2) }]);
  expect(await said('Insulin glargine')).toBe(`Blood sugar 41 mg/dL, and nobody has measured again: ${low}.`);
  const [open] = await world.put('ehr', 'critical-results', [{ ...critical, resultedAt: at(2) }]);
  expect(await said('Insulin glargine')).toBe(`Glucose 2.1 mmol/L, and nobody has taken note: ${low}.`);
  await world.put('ehr', 'critical-results', [{ _id: open!._id, acknowledgedAt: at(2) }]);
  await world.put('ehr', 'patient-vitals', [{ ...prick, value: 110, recordedAt: at(1) }]);
  expect(await said('Insulin glargine')).toBe('');
});

test.each<[medicine: string, measured: object, asked: string]>([
  ['Morphine', { kind: 'respiratory-rate', value: 6 }, 'Breathing 6 /min, and nobody has measured again'],
  ['Morphine', { kind: 'respiratory-rate', value: 38 }, ''],
  ['Atenolol', { kind: 'heart-rate', value: 36 }, 'Heart rate 36 bpm'],
  ['Enalapril', { kind: 'blood-pressure', value: '74/40', systolic: 74, diastolic: 40 }, '74/40 mmHg'],
  ['Enalapril', { kind: 'blood-pressure', value: '84/50', systolic: 84, diastolic: 50 }, '84/50 mmHg'],
  ['Enalapril', { kind: 'blood-pressure', value: '96/50', systolic: 96, diastolic: 50 }, ''],
  ['Morphine', { kind: 'blood-pressure', value: '84/50', systolic: 84, diastolic: 50 }, ''],
  ['Paracetamol', { kind: 'blood-pressure', value: '74/40', systolic: 74, diastolic: 40 }, ''],
])('%s is asked about by what was measured at the bed: %o', async (medicine, measured, asked) => {
  const recordedAt = new Date(Date.now() - 600_000).toISOString();
  await world.put('ehr', 'patient-vitals', [{ ...measured, patientId, facilityId, recordedAt }]);
  const text = await said(medicine);
  if (asked) expect(text).toContain(asked);
  else expect(text).toBe('');
});

test('a rule that names a class knows its medicines by their names alone, as nurses give them', () => {
  const named = [...sampleDrugs, ...catalogue.map(each => ({ ...each, drugClass: each.subgroup }))];
  const ruled = named.filter(({ drugClass }) => drugClass in MEDICINE_CLASSES);
  expect(ruled.length).toBeGreaterThan(40);
  expect(ruled.filter(({ genericName, drugClass }) => !isOneOf(drugClass, { name: genericName }))).toEqual(
    [],
  );
});

test('medicines are suggested also for somebody whose age nobody knows yet', async () => {
  const [nameless] = await world.put('ehr', 'patients', [
    { fullName: 'Unknown 7', facilityId, currentFacilityIds: [facilityId] },
  ]);
  const asked = { icdCode: 'J18', patientId: String(nameless!._id) };
  expect((await orders.getDiagnosisSuggestions(asked)).suggestions).toContainEqual(
    expect.objectContaining({ medicationName: 'Azithromycin' }),
  );
});

test("a child's dose is suggested by a weight of these days, and small ones to the tenth", async () => {
  await world.put('ehr', 'patients', [{ _id: patientId, dateOfBirth: addDays(today(), -600) }]);
  await world.put('ehr', 'medicine-indications', [
    { icdCode: 'J05', genericName: 'Dexamethasone', dosePerKg: 0.15, maxDose: 8, doseUnit: 'mg', line: 1 },
  ]);
  const suggested = async (value: number, days: number) => {
    const weight = { patientId, facilityId, kind: 'weight', unit: 'kg', value };
    await world.put('ehr', 'patient-vitals', [
      { ...weight, recordedAt: `${addDays(today(), -days)}T08:00:00Z` },
    ]);
    const { suggestions } = await orders.getDiagnosisSuggestions({ icdCode: 'J05', patientId });
    return suggestions?.find(({ medicationName }) => medicationName === 'Dexamethasone');
  };
  expect(await suggested(6, 300)).toMatchObject({ doseBasis: 'weight-needed' });
  expect(await suggested(8.2, 2)).toMatchObject({ doseBasis: 'per-kg', dosage: 1.2 });
});

test.each([
  ['loratadine', true],
  ['potassium chloride', false],
  ['insulin soluble', false],
  ['levothyroxine', false],
  ['pethidine', false],
  ['noradrenaline', false],
])('another medicine in place of %s is offered: %s', async (medicationName, isOffered) => {
  const { alternatives = [] } = await orders.getPrescribingAvailability({ medicationName });
  expect(alternatives.some(({ reason }) => reason === 'same_class')).toBe(isOffered);
});

test('who gives a medicine reads brand, strength and form of what its doctor has chosen', async () => {
  const drugs = await world.records('ehr', 'facility-drugs');
  const chosen = drugs.find(drug => drug.brandName === 'Panadol' && drug.strength === '120 mg/5 mL');
  const medicineId = String(chosen?.pharmacyMedicineId);
  const written = { dosage: '500', dosageUnit: 'mg', frequency: 'four_times_daily', route: 'oral' };
  const body = { patientId, medicationName: 'Paracetamol 120 mg/5 mL', medicineId, ...written };
  await doctorsService.prescribeMedication(body);
  await orders.createOrder(body);
  const made = (await world.records('ehr', 'orders')).filter(each => each.patientId === patientId);
  const read = { brand: 'PANADOL', form: 'suspension', strength: expect.stringMatching(/^120.mg in 5.mL$/) };
  expect(made.map(medicineFactsOf)).toMatchObject([read, read]);
});
