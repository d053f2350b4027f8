import { orderState } from '#core/clinical/orderStates';
import { asText, type Fields, firstOf, idOf, inside, isRecord } from '#core/kit/answers';
import { code, flag, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import { isIdentifier, labPersonOf, nameIn } from './labPerson';

/** A test that was ordered. Servers send it whole, or its code alone: its name is then in the catalogue. */
export interface OrderedTest {
  _id: string;
  code: string;
  name: string;
  unit: string;
  referenceRange: string;
  price?: number;
}

const price = number('price', 'unitPrice', 'cost');

function testOf(test: unknown): OrderedTest {
  if (!isRecord(test)) {
    const bare = asText(test).trim();
    return { _id: '', code: bare, name: '', unit: '', referenceRange: '' };
  }
  const say = (...values: unknown[]) => asText(firstOf(...values)).trim();
  return {
    _id: idOf(test),
    code: say(test.testCode, test.code),
    name: say(test.testName, test.name, test.display),
    unit: say(test.unit),
    referenceRange: say(test.referenceRange, test.normalRange),
    price: price(test),
  };
}

/** Without a list of tests, what the order says of the one that it is about. */
function onlyTest(order: Fields): string {
  const { testName, testNames, code: coded, test, name, details, testCode, observationCode } = order;
  const { text: words, coding } = inside(coded);
  const names = Array.isArray(testNames) ? testNames.map(asText).filter(Boolean).join(', ') : testNames;
  const display = inside(Array.isArray(coding) ? coding[0] : undefined).display;
  const named = [testName, names, words, display, inside(test).name, inside(test).display, name, details];
  return asText(firstOf(...named.map(asText), asText(testCode), asText(observationCode)));
}

function testsOf(order: Fields): OrderedTest[] {
  const listed = (Array.isArray(order.tests) ? order.tests : []).map(testOf);
  const known = listed.filter(test => test._id || test.code || test.name);
  if (known.length > 0) return known;
  const name = onlyTest(order) || (Array.isArray(order.tests) ? '' : asText(order.tests));
  return name ? [{ ...testOf(undefined), name, code: asText(order.testCode) }] : [];
}

const status = text('status', 'state');
const approval = text('approvalStatus');
const clinician = ['requestingClinicianName', 'doctorName', 'requestedByName', 'orderedByName'];
const requester = (order: Fields): string =>
  nameIn(...clinician.map(name => order[name]), order.requestedBy, order.doctor, order.orderedBy);

/** What screens know of an order for the laboratory, from whichever server it comes. */
export const labOrderOf = recordReader(
  'request',
  {
    /** The reference that people read; one of an outside provider may have only that provider's. */
    requestNumber: text('requestNumber', 'orderNumber', 'externalOrderId'),
    externalOrderId: text('externalOrderId'),
    patientId: reference('patientId', 'patient', 'subject'),
    patient: labPersonOf,
    /** False while the laboratory has not found out who it is. */
    isPatientKnown: order => order.patientIdentityResolved !== false,
    encounterId: reference('encounterId', 'encounter'),
    tests: testsOf,
    /** "stat", "urgent" or "routine"; empty where nobody said, which is routine. */
    priority: code('priority', 'urgency', 'fhirPriority'),
    /** In one spelling: "sample_collected". Without one it is new. */
    status: order => orderState(status(order)),
    /** In capitals. "APPROVED" and "AUTO_APPROVED" are accepted; "NOT_REQUIRED" was raised in the laboratory. */
    approvalStatus: order => approval(order).toUpperCase(),
    /** "FHIR_API" came from the health records. */
    source: text('source'),
    isExternal: flag('isExternal'),
    isReferredOut: flag('isReferredOut'),
    /** The sample could not be used and has to be taken again. */
    isSampleRejected: flag('specimenRejected'),
    sampleCondition: text('specimenCondition'),
    sampleRejectedAt: text('specimenRejectedAt'),
    rejectionReason: text('rejectionReason'),
    requestedAt: text('requestDate', 'orderDate', 'orderedAt', 'requestedAt', 'date', 'createdAt'),
    updatedAt: text('updatedAt'),
    completedAt: text('completedAt'),
    /** Set once the result has left the laboratory, whatever the state says. */
    dispatchedAt: text('dispatchedAt'),
    dispatchMethod: text('dispatchMethod'),
    requester,
    /** Only who treats the patient: some orders are made by the laboratory's own people. */
    clinician: order =>
      nameIn(
        order.requestingClinicianName,
        order.doctorName,
        order.doctor,
        order.orderedByName,
        order.orderedBy,
      ),
    /** An account, or whatever else the server can send a notification to. */
    requesterId: order =>
      [order.requestedById, order.doctorId, order.requestedBy, order.requestingClinician]
        .map(idOf)
        .find(Boolean) ?? '',
    isRequesterKnown: order => order.clinicianIdentityResolved !== false,
    department: text('department.name', 'department', 'departmentName', 'category'),
    ward: text('ward.name', 'ward', 'wardName'),
    bedNumber: text('bedNumber', 'bed.bedNumber', 'bed.number'),
    clinicalIndication: text('clinicalIndication', 'indication', 'reason'),
    notes: text('notes', 'clinicalNotes'),
    internalNotes: text('internalNotes'),
    processedBy: order => nameIn(order.processedByName, order.processedBy),
    facilityId: reference('facilityId', 'facility'),
    laboratoryId: reference('laboratoryId', 'laboratory'),
    /** Another laboratory sent it here. */
    referredFromLaboratoryName: text('referredFromLaboratoryName'),
    referredAt: text('referredAt'),
    referralReason: text('referralReason'),
    hasCritical: order =>
      [order.hasCriticalResults, order.hasCritical, order.isCritical].some(each => each === true),
  },
  'labOrders',
  'orders',
);
export type LabOrder = RecordBy<typeof labOrderOf>;

/** The ordered tests by name; `names` are those of the catalogue, by codes in capitals. */
export function orderedTestNames(
  order: Pick<LabOrder, 'tests'>,
  names: Readonly<Record<string, string>> = {},
): string[] {
  return order.tests
    .map(test => test.name || names[test.code.toUpperCase()] || test.code)
    .filter(name => name && !isIdentifier(name));
}
