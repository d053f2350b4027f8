/*
 * Checks what leaves the order forms: requests for pictures, orders to outside providers and
 * requests for blood. Each case fills a draft as somebody would type it, with stray blanks and
 * gaps, and compares the fields that come out. Two further tables cover what is filled in
 * beforehand, the blood group and the nurses who are to be told.
 */
import { expect, test } from 'vitest';
import { toDiagnosticsOrder } from './diagnosticsOrder';
import { EMPTY_IMAGING, toImagingRequest } from './imagingRequest';
import { knownBloodGroup, toTransfusionRequest, usualNurses } from './transfusionRequest';

/**
 * The encounter in her record serves as the visit when none is handed over.
 */
const mary = { _id: 'p1', firstName: 'Mary', lastName: 'Kila', currentEncounterId: 'e1' };

test('an imaging request describes the study and leaves out what was not said', () => {
  const draft = {
    ...EMPTY_IMAGING,
    modality: 'x_ray',
    bodyPart: ' Chest ',
    views: ['PA', 'Lateral'],
    reason: 'Cough',
  };
  // "soon" is no time, so scheduledAt is missing from the result, while the two false values
  // remain.
  expect(toImagingRequest({ ...draft, scheduledAt: 'soon' }, mary)).toEqual({
    patientId: 'p1',
    modality: 'x_ray',
    bodyPart: 'Chest',
    studyDescription: 'Chest X-Ray PA/Lateral',
    clinicalIndication: 'Cough',
    priority: 'routine',
    views: ['PA', 'Lateral'],
    patientTransportRequired: false,
    requiresContrast: false,
    encounterId: 'e1',
  });
  // A visit handed over wins against "e1" from the record.
  const visit = { encounterId: 'v1', encounterType: 'outpatient' };
  expect(toImagingRequest(draft, mary, visit)).toMatchObject(visit);
});

test('answers go along only where they were asked for and given', () => {
  const asks = { id: 'a', aoeRequired: true, aoeQuestions: ['Fasting?', '__proto__'] };
  // The first item has real answers, the second only a blank for the free question, and the third
  // asks nothing, so its answer must not be sent. The question "__proto__" shows that outside text
  // can be a key without touching the object's prototype.
  const chosen = [
    {
      item: asks,
      answers: new Map([
        ['Fasting?', ' 8 h '],
        ['__proto__', 'x'],
      ]),
    },
    { item: { id: 'b', aoeRequired: true }, answers: new Map([['answer', ' ']]) },
    { item: { id: 'c' }, answers: new Map([['answer', 'x']]) },
  ];
  const order = toDiagnosticsOrder({ providerId: 'x', priority: 'routine', notes: ' ', chosen }, mary);
  expect(order).toMatchObject({ patientName: 'Mary Kila', consentConfirmed: true });
  // Compared as text, so that "__proto__" has to be there as an ordinary key and the items without
  // answers have no aoeAnswers at all.
  expect(JSON.stringify(order.items)).toBe(
    '[{"catalogItemId":"a","aoeAnswers":{"Fasting?":"8 h","__proto__":"x"}},{"catalogItemId":"b"},{"catalogItemId":"c"}]',
  );
});

// Several spellings lead to the one form that the dialog uses; what is no blood group becomes
// empty and is not guessed.
test.each([
  ['AB-', 'AB-'],
  ['A_NEG', 'A-'],
  ['o positive', 'O+'],
  ['unknown', ''],
  [undefined, ''],
])('the blood group %s is taken for "%s"', (written, group) => {
  expect(knownBloodGroup(written)).toBe(group);
});

test('blood is asked for in the codes of the blood bank', () => {
  const draft = {
    bloodGroup: 'AB-',
    component: 'Platelets',
    units: '3',
    indication: ' bleeding ',
    urgency: 'stat',
    laboratoryId: 'l1',
    nurses: [{ id: 'n2' }, { id: 'n1' }],
  };
  // The number typed as text becomes a real number, and the nurses keep the order in which they
  // were chosen.
  expect(toTransfusionRequest(draft, mary, '')).toEqual({
    patientId: 'p1',
    bloodGroupRequired: 'AB_NEG',
    componentRequired: 'platelets',
    unitsRequested: 3,
    indication: 'bleeding',
    urgency: 'stat',
    laboratoryId: 'l1',
    assignedNurseIds: ['n2', 'n1'],
  });
});

// Nurses of a special ward are asked alone if one is on shift. Otherwise the request goes to the
// general wards, also when the patient lies in one of them.
test.each([
  ['Maternity', ['midwife']],
  ['Medical', ['medical', 'surgical']],
  // Nobody is there now.
  ['Isolation', ['medical', 'surgical']],
  ['', ['medical', 'surgical']],
])('a request for blood for somebody in the ward "%s" goes to %j', (ward, expected) => {
  const nurse = (id: string, wardName: string, isGeneralWard: boolean, hasActiveShift = true) => ({
    id,
    wardName,
    isGeneralWard,
    hasActiveShift,
  });
  const nurses = [
    nurse('medical', 'Medical', true),
    nurse('surgical', 'Surgical', true),
    nurse('midwife', 'Maternity', false),
    nurse('off duty', 'Isolation', false, false),
  ];
  expect(usualNurses(nurses, ward).map(({ id }) => id)).toEqual(expected);
});
