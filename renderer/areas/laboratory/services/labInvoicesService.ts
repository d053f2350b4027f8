import {
  expectList,
  expectPage,
  expectRecord,
  type Fields,
  isRecord,
  type Page,
  recordOf,
} from '#core/kit/answers';
import { laboratory } from './labCalls';
import type { LabQuery } from './labScope';

/** A bill of the laboratory. No field is certain, and each has several names. */
export type LabInvoice = Fields;

export interface PriceOverride {
  requestId: string;
  testCode: string;
  unitPrice: number;
}

export interface NewLabInvoice {
  patientFhirId: string;
  requestIds: string[];
  paymentMethod?: string;
  notes?: string;
  patientContact?: string;
  visitAdmissionNo?: string;
  priceOverrides?: PriceOverride[];
  taxPercentage?: number;
  discountPercentage?: number;
  invoiceNumber?: string;
}

export interface LabPayment {
  amount: number;
  paymentMethod: string;
  /** "YYYY-MM-DD" */
  paymentDate: string;
}

const isLocal = (answer: unknown) =>
  isRecord(answer) && (answer._isLocal === true || (isRecord(answer.data) && answer.data._isLocal === true));

/** What a write answers; `isLocal` as long as it only waits on this device. */
export interface SavedHere {
  record: Fields;
  isLocal: boolean;
}
const saved = (answer: unknown): SavedHere => ({ record: recordOf(answer) ?? {}, isLocal: isLocal(answer) });

/** What patients owe the laboratory itself; hospitals write their own invoices. */
export const labInvoicesService = {
  listLabInvoices: async (query?: LabQuery, signal?: AbortSignal): Promise<Page<LabInvoice>> =>
    expectPage<LabInvoice>(await laboratory.read('listLabInvoices', [], query, signal), 'invoices'),
  getLabInvoice: async (id: string, signal?: AbortSignal): Promise<LabInvoice> =>
    expectRecord(await laboratory.read('getLabInvoice', [id], {}, signal), 'invoice'),
  /** `localOnly` is what lists show until the server has written the invoice. */
  createLabInvoice: async (invoice: NewLabInvoice, localOnly: Fields = {}): Promise<SavedHere> =>
    saved(await laboratory.write('createLabInvoice', [], invoice, { localOnlyFields: localOnly })),
  recordLabInvoicePayment: async (
    id: string,
    payment: LabPayment,
    localOnly: Fields = {},
  ): Promise<SavedHere> =>
    saved(
      await laboratory.write('recordLabInvoicePayment', [id], payment, {
        collection: 'lab-invoices',
        itemId: id,
        operation: 'update',
        localOnlyFields: localOnly,
      }),
    ),
  deleteLabInvoice: (id: string): Promise<unknown> => laboratory.write('deleteLabInvoice', [id]),
  listBillableLabRequests: async (query: LabQuery = {}, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(
      await laboratory.read('listBillableLabRequests', [], { ...query, _noMerge: true }, signal),
      'requests',
      'pending',
    ),
};
