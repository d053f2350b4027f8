import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { chargesOf, postCharge } from './billing/charges';
import { linesIn, writeInvoice } from './billing/invoices';
import { type MasterTest, type OfferedTest, type Request, testOf } from './laboratory';

/** What a laboratory takes for a test: its own price, else that of the definition. Nothing where nobody set one. */
function priceOf(call: Call, laboratoryId: string | undefined, testId: unknown): number | undefined {
  const own = call
    .table<OfferedTest>('lis:offered-tests')
    .by('labTestId', testId)
    .find(each => !laboratoryId || each.laboratoryId === laboratoryId);
  // A test that is defined without a price comes with 0; one that is free has that as the laboratory's own price.
  return own?.customPrice ?? (call.table<MasterTest>('lis:master-tests').get(testId)?.price || undefined);
}

/** The tests of a request with their names and prices. */
export const pricedTests = (call: Call, { laboratoryId, tests = [] }: Request) =>
  tests.map(({ _id, testCode = '', testName }) => ({
    _id,
    testCode,
    testName: testName ?? testOf(call, laboratoryId, _id)?.testName ?? testCode,
    price: priceOf(call, laboratoryId, _id),
  }));

const invoicesHere = (call: Call) =>
  call
    .table<{ status: string; requestIds?: readonly string[]; issuedDate?: string; totalAmount: number }>(
      'lis:invoices',
    )
    .all()
    .filter(({ status }) => !['DELETED', 'CANCELLED'].includes(status));

/** The requests that are on an invoice of the laboratory itself. */
export const invoicedRequests = (call: Call): Set<string> =>
  new Set(invoicesHere(call).flatMap(({ requestIds = [] }) => requestIds));

type Tested = Pick<Request, 'tests'> & Pick<Row, '_id'>;
const sourcesOf = ({ _id, tests = [] }: Tested) =>
  tests.map(({ testCode, _id: testId }) => `${_id} ${testCode ?? testId}`);

/** What a laboratory earned, and when: its own invoices, and what hospitals charged for its work. */
export function earnings(call: Call, requests: readonly Tested[]): { at: string; amount: number }[] {
  const own = new Set(requests.map(({ _id }) => _id));
  const invoices = invoicesHere(call)
    .filter(({ requestIds = [] }) => requestIds.length === 0 || requestIds.some(id => own.has(id)))
    .map(({ issuedDate, totalAmount }) => ({ at: String(issuedDate), amount: totalAmount }));
  const charges = requests
    .flatMap(sourcesOf)
    .flatMap(sourceId => chargesOf(call).by('sourceId', sourceId))
    .filter(({ status }) => status !== 'voided')
    .map(({ createdAt, netAmount }) => ({ at: String(createdAt), amount: netAmount }));
  return [...invoices, ...charges];
}

/** Whether the hospital has charged a request to the patient's visit: it is not billed here as well. */
export const isCharged = (call: Call, request: Tested): boolean =>
  sourcesOf(request).some(sourceId => chargesOf(call).by('sourceId', sourceId).length > 0);

/** What was found and sent is charged to the visit, test by test, unless the laboratory has billed it. */
export function chargeTests(call: Call, request: Request & Row): void {
  const { patientId, encounterId, requestingFacilityId } = request;
  if (!patientId || !requestingFacilityId || invoicedRequests(call).has(request._id)) return;
  const sources = sourcesOf(request);
  pricedTests(call, request).forEach(({ testName, price }, at) => {
    postCharge(call, {
      sourceId: sources[at] ?? request._id,
      patientId,
      encounterId,
      facilityId: requestingFacilityId,
      category: 'laboratory',
      description: testName,
      unitPrice: price,
    });
  });
}

/**
 * What an outside provider did is billed once it is complete, at the prices for which it was ordered. What was ordered
 * without one becomes a charge of the visit, at the hospital's price or for the billing office to post.
 */
export function billOutsideWork(call: Call, order: Row): Fields {
  if (order.invoiceNumber) return {};
  const about = { patientId: String(order.patientId), encounterId: order.encounterId as string | undefined };
  const lineItems: Fields[] = [];
  for (const { id, name, domain, price, status } of (order.items ?? []) as readonly Fields[]) {
    if (status === 'cancelled') continue;
    const work = { description: String(name), category: domain === 'imaging' ? 'imaging' : 'laboratory' };
    if (Number(price) > 0) lineItems.push({ ...work, unitPrice: Number(price) });
    else if (price !== 0)
      postCharge(call, {
        ...about,
        ...work,
        sourceId: `${order._id} ${String(id)}`,
        facilityId: String(order.facilityId),
      });
  }
  if (lineItems.length === 0) return {};
  const invoice = { ...about, sourceInvoiceNumber: String(order.placerOrderNumber) };
  return { invoiceNumber: writeInvoice(call, invoice, linesIn({ lineItems })).invoiceNumber };
}
