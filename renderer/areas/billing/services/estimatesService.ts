import {
  asNumber,
  asText,
  expectList,
  expectRecord,
  type Fields,
  idOf,
  isRecord,
  recordsIn,
  writtenRecord,
} from '#core/kit/answers';
import { type BilledPatient, billedPatientOf } from './billedPatient';
import { billing } from './billingCalls';

/** What a treatment will probably cost. It is no bill. */
export interface CostEstimate {
  id: string;
  estimateNumber: string;
  patientId: string;
  patientName: string;
  /** Number and birth date, where the server sends them. */
  patient: BilledPatient;
  lineItems: EstimateLine[];
  discountPercentage: number;
  taxPercentage: number;
  totalAmount: number;
  validUntil: string;
  notes: string;
  status: string;
}

export interface EstimateLine {
  category: string;
  description: string;
  quantity: number;
  unitPrice: number;
}

export interface NewEstimate {
  patientId: string;
  patientName: string;
  lineItems: EstimateLine[];
  discountPercentage: number;
  taxPercentage: number;
  validUntil?: string;
  notes?: string;
}

export interface EstimateSummary {
  openAmount: number;
  openCount: number;
  convertedAmount: number;
  convertedCount: number;
  /** In per cent; missing while nothing was decided. */
  conversionRate?: number;
  expiredCount: number;
}

const lineOf = (line: Fields): EstimateLine => ({
  category: asText(line.category),
  description: asText(line.description),
  quantity: asNumber(line.quantity) ?? 1,
  unitPrice: asNumber(line.unitPrice) ?? 0,
});

const estimateOf = (record: Fields): CostEstimate => {
  const patient = billedPatientOf(record);
  return {
    id: idOf(record),
    estimateNumber: asText(record.estimateNumber),
    patientId: patient._id,
    patientName: patient.patientName || 'Unknown patient',
    patient,
    lineItems: recordsIn(record.lineItems).map(lineOf),
    discountPercentage: asNumber(record.discountPercentage) ?? 0,
    taxPercentage: asNumber(record.taxPercentage) ?? 0,
    totalAmount: asNumber(record.totalAmount) ?? 0,
    validUntil: asText(record.validUntil),
    notes: asText(record.notes),
    status: asText(record.status).toLowerCase(),
  };
};

const ESTIMATES = { collection: 'estimates' };

export const estimatesService = {
  listEstimates: async (status?: string, signal?: AbortSignal): Promise<CostEstimate[]> =>
    expectList(await billing.read('listEstimates', [], { status }, signal), 'estimates').map(estimateOf),
  async getEstimateSummary(signal?: AbortSignal): Promise<EstimateSummary> {
    const summary = expectRecord(await billing.read('getEstimateSummary', [], {}, signal));
    const figure = (name: string) => asNumber(summary[name]) ?? 0;
    return {
      openAmount: figure('openAmount'),
      openCount: figure('openCount'),
      convertedAmount: figure('convertedAmount'),
      convertedCount: figure('convertedCount'),
      conversionRate: asNumber(summary.conversionRate),
      expiredCount: figure('expiredCount'),
    };
  },
  createEstimate: (estimate: NewEstimate): Promise<unknown> =>
    billing.online('createEstimate', [], estimate, ESTIMATES),
  setEstimateStatus: (id: string, status: 'presented' | 'expired'): Promise<unknown> =>
    billing.online('setEstimateStatus', [id], { status }, { ...ESTIMATES, itemId: id }),
  /** Answers the number of the new invoice, where the server tells it. */
  async convertEstimateToInvoice(id: string): Promise<string> {
    const answer = await billing.online(
      'convertEstimateToInvoice',
      [id],
      {},
      { ...ESTIMATES, changes: ['invoices'] },
    );
    const { invoice } = writtenRecord(answer);
    return isRecord(invoice) ? asText(invoice.invoiceNumber) : '';
  },
};
