/*
 * Checks the upload rules and the upload itself against a test server world that is set up anew
 * before each test. The table drives purposeProblem through each stage of a selection. The other
 * tests send small files through uploadDocument and compare both the message returned and, where
 * it matters, the record stored. Failures are provoked in two ways: by a file too small to yield
 * text, and by an error on the purpose request.
 */
import { beforeEach, expect, test } from 'vitest';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { documentOcrService } from '../../services/documentOcrService';
import { DOCUMENT_PURPOSE } from '../../services/documentRoutes';
import { patientOf } from '../../services/patient';
import { toPatientMatch } from '../search/patientMatchRules';
import { type PurposeSelection, purposeProblem } from './purposeRules';
import { uploadDocument } from './uploadDocument';

let world: TestWorld;
beforeEach(async () => {
  // The list test below expects exactly one document, so it counts on a world that holds none at
  // the start.
  ({ world } = await startWork('frontdesk', { sample: false }));
  // The id is the one that `ada` carries, so the purpose saved for her points to a stored patient.
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: 'Ada', lastName: 'Low' }]);
});

const { general, patient } = DOCUMENT_PURPOSE;
const ada = toPatientMatch(patientOf({ _id: 'p1', name: 'Ada Low', veltoId: 'VEL-1' }));
const existing: PurposeSelection = { purpose: patient, patientChoice: 'existing', patient: ada };
/**
 * The size decides the outcome in these tests: 500 bytes are read successfully, while 10 bytes end
 * in 'No text was found on the page.'
 */
const scan = (size = 500) => new File([new Uint8Array(size)], 'Scan.pdf', { type: 'application/pdf' });
/**
 * Taking the first record is enough, because the tests that call this upload a single document.
 */
const stored = async () => (await world.records('ehr', 'document-ocr'))[0];

test.each<[PurposeSelection, string | undefined]>([
  [{}, 'Say what this document is: about a patient, or a general document.'],
  [{ purpose: general }, undefined],
  [{ purpose: patient }, 'Say whether the patient is already registered.'],
  [{ purpose: patient, patientChoice: 'existing' }, 'Search for the patient and select them.'],
  [{ purpose: patient, patientChoice: 'new' }, undefined],
  [existing, undefined],
])('%j is complete unless: %s', (selection, problem) => {
  expect(purposeProblem(selection)).toBe(problem);
});

test('a patient’s document is read for that patient', async () => {
  expect(await uploadDocument(scan(), existing)).toEqual({
    kind: 'success',
    text: 'Uploaded for Ada Low (VEL-1). It will be read into templates for review, then assigned.',
  });
  expect(await stored()).toMatchObject({ purpose: patient, patientId: 'p1', status: 'in_review' });
});

test('whatever fails after the upload is told', async () => {
  expect(await uploadDocument(scan(10), { purpose: general })).toEqual({
    kind: 'warning',
    text: 'File saved, but OCR failed: No text was found on the page. An admin can review it.',
  });
  // Only the purpose request fails, so the file itself is still uploaded and the result is a
  // warning, not a rejection.
  await world.fail({
    server: 'ehr',
    mode: 'status',
    status: 500,
    path: '/purpose',
    body: { message: 'Full' },
  });
  expect(await uploadDocument(scan(), existing)).toEqual({
    kind: 'warning',
    text: 'File uploaded, but saving what it is failed (Full). For now it is treated as a general document.',
  });
});

test('an identifier that got lost asks nothing; lists come in several shapes', async () => {
  // The text 'null' with spaces around it counts as a missing id, although it is a non-empty
  // string.
  await expect(documentOcrService.setPurpose(' null ', { purpose: general })).rejects.toThrow(
    'A valid document ID is required for this request.',
  );
  await uploadDocument(scan(), { purpose: general });
  expect(await documentOcrService.getAll()).toHaveLength(1);
  const { csvContent } = await documentOcrService.getById(String((await stored())?._id));
  expect(csvContent).toContain('Paracetamol');
});
