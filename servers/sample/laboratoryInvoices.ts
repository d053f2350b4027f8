/*
 * Bills a selection of the dispatched laboratory requests. It reads the rows of lis/requests and
 * ehr/patients, keeps requests whose patient is known, prices their tests from TESTS and derives
 * the payment figures from a status that goes by position. The sorting must come before the
 * mapping, because the position decides both the status and the invoice number.
 */
import { type Sample, sampleId } from '../kit/sample';
import { LABORATORY_ID } from './facilities';
import { TESTS } from './laboratoryTests';
import type { Patient } from './patients';

/**
 * The part of a laboratory request that billing needs. A request without patientId or dispatchedAt
 * is passed over.
 */
interface Done {
  _id: string;
  patientId?: string;
  completedAt?: string;
  dispatchedAt?: string;
  tests: { _id?: string; testCode: string; testName: string }[];
}

/**
 * Cash stands twice so that it is picked twice as often. A method is drawn for each invoice, paid
 * or not.
 */
const METHODS = ['cash', 'cash', 'mobile_money', 'credit_card', 'bank_transfer'];
/**
 * Handed out in turn, newest invoice first, starting again after eight; the order here is thus the
 * order seen at the top of the list.
 */
const STATES = ['PAID', 'PAID', 'INVOICED', 'PARTIALLY_PAID', 'PAID', 'INVOICED', 'PAID', 'CANCELLED'];

/** What the laboratory billed for the work of the last months; the newest is not billed yet. */
export function laboratoryInvoices(sample: Sample): object[] {
  const dice = sample.dice('laboratory invoices');
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  // Of the requests that pass the first filter, those at 4, 10, 16 and so on are kept, and the
  // slice then drops the first two and limits the rest to 258. Sorting puts the latest dispatch
  // first, which gets the highest number, LAB-20400.
  return sample
    .rows<Done>('lis/requests')
    .filter(each => each.dispatchedAt && each.patientId && patients.has(each.patientId))
    .filter((_, index) => index % 6 === 4)
    .slice(2, 260)
    .sort((a, b) => String(b.dispatchedAt).localeCompare(String(a.dispatchedAt)))
    .map((request, index) => {
      // The filter above has already made sure that the patient is in the map.
      const patient = patients.get(request.patientId!)!;
      const items = request.tests.map(({ testCode, testName }) => {
        // A code that TESTS does not know is charged at 10.
        const unitPrice = TESTS.get(testCode)?.price ?? 10;
        return { name: testName, testName, testCode, quantity: 1, unitPrice, amount: unitPrice };
      });
      const totalAmount = items.reduce((sum, { amount }) => sum + amount, 0);
      const status = STATES[index % STATES.length]!;
      // A full blood count at 25 with urea and electrolytes at 35 comes to 60; partially paid,
      // that leaves 30 paid and 30 open. A cancelled invoice has nothing paid, and its balance is
      // set to 0 apart from this sum.
      const paidAmount = status === 'PAID' ? totalAmount : status === 'PARTIALLY_PAID' ? totalAmount / 2 : 0;
      // Taken from the request and not from the position, so the id stays the same when newer
      // requests shift the numbering.
      const _id = sampleId('laboratory invoice', request._id);
      const issuedDate = String(request.dispatchedAt);
      return {
        _id,
        id: _id,
        facilityId: LABORATORY_ID,
        laboratoryId: LABORATORY_ID,
        invoiceNumber: `LAB-${String(20_400 - index)}`,
        status,
        patientId: patient._id,
        patientFhirId: patient._id,
        patientName: patient.fullName,
        patient: {
          _id: patient._id,
          firstName: patient.firstName,
          lastName: patient.lastName,
          mrn: patient.mrn,
          phone: patient.phoneNumber,
          dateOfBirth: patient.dateOfBirth,
        },
        labName: 'Harbour Laboratory',
        requestIds: [request._id],
        items,
        subtotal: totalAmount,
        totalDiscount: 0,
        tax: 0,
        totalAmount,
        paidAmount,
        balanceAmount: status === 'CANCELLED' ? 0 : totalAmount - paidAmount,
        currency: 'PGK',
        paymentMethod: dice.pick(METHODS),
        ...(status === 'PAID' && { paidOn: issuedDate }),
        issuedDate,
        createdAt: issuedDate,
      };
    });
}
