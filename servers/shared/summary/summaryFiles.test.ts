/*
 * Each test puts records into a started world, exports the summary as a FHIR document and parses
 * it back, and both hold the bundle against fhirProblems before they look at single values. The
 * first fills many tables and then uploads the very file it exported as an overseas summary, so
 * that writing and reading are checked against each other. The second exports a patient with
 * hardly any data, to see that gaps are put into words.
 */
import { expect, test } from 'vitest';
import { patientSummaryService } from '#areas/patients/services/patientSummaryService';
import { overseasSummariesService } from '#areas/referrals/services/overseasSummariesService';
import type { Fields } from '#core/kit/answers';
import { fhirProblems } from '#servers/shared/testFhir';
import { startWork } from '#ui/testing/startWork';

interface Bundle {
  entry: { resource: Fields & { resourceType: string } }[];
}

test('another system reads of a patient what the paper says, and so do we', async () => {
  const { world } = await startWork('doctor');
  // Latex stands only in the second row, and the voter number is the one value that ties that row
  // to the first: V77 and V 7-7 agree once space and hyphen are dropped. The review below must
  // still find it.
  const [patient] = await world.put('ehr', 'patients', [
    {
      _id: 'okusitino',
      firstName: 'ʻOkusitino',
      lastName: 'Tōfā',
      fullName: 'ʻOkusitino Tōfā',
      mrn: 'MRN-77',
      gender: 'Male',
      dateOfBirth: '1990-05-02',
      facilityId: (await world.records('ehr', 'facilities'))[0]!._id,
      voterId: 'V77',
    },
    // They were here before, under a name that somebody had only heard.
    { _id: 'older', voterId: 'V 7-7', allergies: ['Latex'] },
  ]);
  const patientId = patient!._id;
  await world.put('ehr', 'allergies', [
    {
      _id: 'a1',
      patientId,
      allergen: 'Penicillin',
      reaction: 'Anaphylaxis',
      severity: 'Severe',
      createdAt: '2020-01-01T00:00:00Z',
    },
  ]);
  await world.put('ehr', 'conditions', [
    { _id: 'c1', patientId, condition: 'Asthma', icdCode: 'J45.9', createdAt: '2020-01-01T00:00:00Z' },
  ]);
  // The BCG dose has no date on purpose, so that the export has to do without one.
  await world.put('ehr', 'immunization', [
    {
      _id: 'i1',
      patientId,
      vaccineName: 'Measles',
      doseNumber: 2,
      lotNumber: 'B7',
      administeredDate: '2024-03-01',
    },
    { _id: 'i2', patientId, vaccineName: 'BCG' },
  ]);
  // One day is 86,400,000 ms, so these readings are recent on whatever day the test runs.
  const at = new Date(Date.now() - 86_400_000).toISOString();
  await world.put('ehr', 'lab-results', [
    { _id: 'r1', patientId, testName: 'Potassium', value: 4.2, unit: 'mmol/L', resultedAt: at },
    { _id: 'r2', patientId, testName: 'Malaria', value: 'Negative', resultedAt: at },
  ]);
  await world.put('ehr', 'patient-vitals', [
    { _id: 'v1', patientId, kind: 'blood-pressure', systolic: 120, diastolic: 80, recordedAt: at },
    { _id: 'v2', patientId, kind: 'weight', value: 71, recordedAt: at },
  ]);

  await world.put('ehr', 'theatre-bookings', [
    { _id: 'b1', patientId, procedureNameSnapshot: 'Laparotomy', status: 'completed', scheduledStart: at },
  ]);
  // The count carries no patientId and is reached through booking b1. Its 20 swabs at first
  // against 19 at the end give the words expected of the procedure below.
  await world.put('ehr', 'theatre-counts', [
    { _id: 's1', bookingId: 'b1', countType: 'swab', initialCount: 20, finalCount: 19, recordedAt: at },
  ]);

  const options = { preset: 'full', sensitiveCategories: [] };
  const file = await patientSummaryService.export(patientId, options, 'fhir');
  const bundle: Bundle = JSON.parse(await file.text());
  expect(fhirProblems(bundle)).toEqual([]);
  const of = (type: string) =>
    bundle.entry.flatMap(({ resource }) => (resource.resourceType === type ? resource : []));
  expect(of('Patient')[0]).toMatchObject({ birthDate: '1990-05-02', gender: 'male' });
  // The record says Severe, but the file must carry the lower-case code.
  expect(of('AllergyIntolerance')[0]?.reaction).toEqual([
    { manifestation: [{ text: 'Anaphylaxis' }], severity: 'severe' },
  ]);
  expect(of('Condition')[0]?.code).toMatchObject({ coding: [{ system: expect.stringContaining('icd-10') }] });
  // The next hospital can't see what may still be inside.
  expect(of('Procedure')[0]?.code).toMatchObject({ text: 'Laparotomy, swab count does not fit' });
  // The undated BCG must stay in the file with no occurrenceDateTime, rather than be dropped or
  // given an invented day.
  expect(of('Immunization').map(each => each.occurrenceDateTime)).toEqual(['2024-03-01', undefined]);

  const { review } = await overseasSummariesService.upload(patientId, new File([file], 'summary.json'));
  // An array in toMatchObject must agree in length, so exactly two allergies may come back. The
  // results stand under arrayContaining, which lets other rows be there too.
  expect(review).toMatchObject({
    patientCheck: { status: 'match', reasons: [] },
    allergies: [{ text: 'Penicillin', detail: 'Anaphylaxis, severe', inRecord: true }, { text: 'Latex' }],
    results: expect.arrayContaining([
      expect.objectContaining({ text: 'Potassium', detail: '4.2 mmol/L' }),
      expect.objectContaining({ detail: '120 mmHg / 80 mmHg' }),
    ]),
  });
});

test('of somebody of whom nothing is known the file says so', async () => {
  const { world } = await startWork('doctor');
  const [facility] = await world.records('ehr', 'facilities');
  // An empty gender and no date of birth at all must still give a document in which fhirProblems
  // finds nothing.
  await world.put('ehr', 'patients', [
    {
      _id: 'nobody',
      fullName: 'Tevita',
      firstName: 'Tevita',
      gender: '',
      facilityId: facility!._id,
    },
  ]);
  const options = { preset: 'minimum', sensitiveCategories: [] };
  const file = await patientSummaryService.export('nobody', options, 'fhir');
  const bundle: Bundle = JSON.parse(await file.text());
  expect(fhirProblems(bundle)).toEqual([]);
  // The first entry is the composition, and the sentence stands in the narrative of its allergy
  // section, as there is no allergy entry to refer to.
  expect(JSON.stringify(bundle.entry[0])).toContain('No information about allergies.');
});
