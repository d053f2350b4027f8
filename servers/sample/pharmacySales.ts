/*
 * Makes up the sales of the sample pharmacy and the insurance claims that follow from them. Data
 * run one way: `sales` draws patients and shelf batches from `sample`, `claimBatches` reads the
 * finished sales back through `sample.rows`, and `remittances` reads the claim batches in the same
 * manner. The link between them is a number, not an object: a scheme's place in SCHEMES plus one
 * gives its claim batch. The three steps therefore have to agree on the order of SCHEMES and
 * BATCHES, and on `sampleId` giving one identifier for one pair of arguments.
 */
import { roundMoney } from '#core/kit/cents';
import { type Sample, sampleId } from '../kit/sample';
import { reckon } from '../shared/billing/money';
import { harbour, pharmacy } from './facilities';
import { type Patient, yearsOf } from './patients';
import type { StockBatch } from './pharmacyStock';

export interface SaleLine {
  id: string;
  medicineId: string;
  description: string;
  quantity: number;
  unitPrice: number;
  netAmount: number;
  /** From which batches it was taken. */
  batchAllocations?: { batchNumber: string; quantity: number }[];
}

export interface SalePayer {
  id: string;
  schemeId: string;
  schemeName: string;
  payerName: string;
  coveredAmount: number;
  patientShare: number;
  copayPercent: number;
  /** The batch in which it was claimed. */
  claimBatchId?: string;
}

export interface Sale {
  _id: string;
  invoiceId: string;
  invoiceNumber: string;
  orderNumber: string;
  patientId: string;
  patientName: string;
  /** "draft", "pending", "partial", "paid", "refunded" or "deleted". */
  billingStatus: string;
  lineItems: SaleLine[];
  subtotal: number;
  discountPercentage: number;
  discountAmount: number;
  taxPercentage: number;
  taxAmount: number;
  totalAmount: number;
  paidAmount: number;
  /**
   * What the patient still owes; the payer's part is never in it.
   */
  balanceAmount: number;
  payments: { id: string; paidAt: string; paymentMethod: string; amount: number; notes?: unknown }[];
  payers: SalePayer[];
  createdAt: string;
  facilityId: string;
  /**
   * Lets a sale carry more than is named here, such as `mrn`, `gender` and `paidAt`.
   */
  [more: string]: unknown;
}

/**
 * A scheme's place here enters its identifier and chooses its claim batch, so a new row belongs at
 * the end. Each scheme needs an entry in BATCHES too, or its claims would point to a batch that is
 * not made.
 */
const SCHEMES: readonly [name: string, payer: string, code: string, coverage: number][] = [
  ['Public Servants Plan', 'Pacific Health Insurance', 'PHI-PS', 80],
  ['Family Plus', 'Pacific Health Insurance', 'PHI-FP', 100],
  ['Mine Workers Cover', 'Highlands Mutual', 'HM-MW', 70],
  ['Teachers Fund', 'Teachers Savings and Loan', 'TSL-1', 50],
];

export interface Scheme {
  _id: string;
  name: string;
  payerName: string;
  code: string;
  defaultCoveragePercentage: number;
  [more: string]: unknown;
}

export const payerSchemes = (): Scheme[] =>
  SCHEMES.map(([name, payerName, code, defaultCoveragePercentage], at) => {
    const _id = sampleId('payer scheme', at);
    const copayPercent = 100 - defaultCoveragePercentage;
    return {
      _id,
      id: _id,
      name,
      payerName,
      code,
      defaultCoveragePercentage,
      copayPercent,
      facilityId: pharmacy._id,
      createdAt: '2024-02-01T00:00:00.000Z',
    };
  });

/** What one scheme takes over of an amount. */
export const payerOf = (scheme: Scheme, amount: number, key: string): SalePayer => {
  // The patient's share is the rest after this rounded part, not a second percentage, so that the
  // two add up to the amount. At 80 percent of 45.50 the payer takes 36.40 and the patient 9.10.
  const coveredAmount = roundMoney((amount * scheme.defaultCoveragePercentage) / 100);
  return {
    id: sampleId('invoice payer', key),
    schemeId: scheme._id,
    schemeName: scheme.name,
    payerName: scheme.payerName,
    coveredAmount,
    patientShare: roundMoney(amount - coveredAmount),
    copayPercent: 100 - scheme.defaultCoveragePercentage,
  };
};

const claimBatchId = (at: number) => sampleId('claim batch', at);
/**
 * Taken by position, not by chance: of nine sales in a row four are paid, two pending and one each
 * partial, draft and refunded, before full cover changes any of them.
 */
const STATES = ['paid', 'paid', 'paid', 'paid', 'pending', 'pending', 'partial', 'draft', 'refunded'];
const COUNT = 140;

export function sales(sample: Sample): Sale[] {
  const patients = sample
    .rows<Patient>('ehr/patients')
    .filter(each => each.facilityId === harbour._id && !each.isDeceased)
    .slice(0, 180);
  const shelf = sample
    .rows<StockBatch>('ehr/pharmacy-stock')
    .filter(batch => batch.facilityId === pharmacy._id && !batch.isControlledDrug);
  // Without a patient or a batch there is nothing to pick from below, so there are no sales at
  // all.
  if (patients.length === 0 || shelf.length === 0) return [];
  const schemes = payerSchemes();
  const dice = sample.dice('pharmacy sales');
  return Array.from({ length: COUNT }, (_, at): Sale => {
    const [_id, invoiceId] = [sampleId('sale', at), sampleId('sale invoice', at)];
    const patient = dice.pick(patients);
    // Three sales a day, counted backwards: 0 to 2 are of today, 3 to 5 of yesterday, and the
    // last, 139, is 46 days old.
    const ago = Math.floor(at / 3);
    // Sales of today are set back from the present moment in steps of 1,900 seconds, so that none
    // lies in the future; a drawn hour could.
    const createdAt =
      ago === 0
        ? new Date(Date.now() - (at + 1) * 1_900_000).toISOString()
        : sample.time(-ago, dice.int(8, 16));
    const lineItems = Array.from({ length: dice.int(1, 3) }, (_, line): SaleLine => {
      const batch = dice.pick(shelf);
      const quantity = dice.pick([1, 1, 2, 10, 20, 30]);
      return {
        id: sampleId('sale line', `${at} ${line}`),
        medicineId: batch.medicineId,
        description: `${batch.medicineName} ${batch.strength}`,
        quantity,
        unitPrice: batch.sellingPrice,
        netAmount: roundMoney(quantity * batch.sellingPrice),
      };
    });
    // The totals come from the lines and are spread into the sale below, where `paidAmount` and
    // `balanceAmount` follow the spread so that the values worked out here win.
    const sums = reckon(lineItems as never, 0, 10);
    const isCovered = at % 4 === 1;
    // Covered sales are 1, 5, 9, 13 and so on; dividing by four turns these into 0, 1, 2, 3, which
    // takes the schemes in turn.
    const scheme = Math.floor(at / 4) % schemes.length;
    const payer = isCovered ? payerOf(schemes[scheme]!, sums.totalAmount, String(at)) : undefined;
    // What is older than a week has been claimed.
    if (payer && ago > 7) payer.claimBatchId = claimBatchId(1 + scheme);
    // From here on payments concern only this part. A total of 100 under a scheme of 70 percent
    // leaves 30 owed.
    const owed = roundMoney(sums.totalAmount - (payer?.coveredAmount ?? 0));
    // With full cover nothing is owed, so the sale is paid whatever its turn says, though its
    // `payments` stay empty.
    const status = owed > 0 ? STATES[at % STATES.length]! : 'paid';
    // A refunded sale keeps the amount once paid and its payment, while its balance is set to 0
    // below. Of 30 owed, a partial sale has 15 paid and 15 open; a pending or draft one has 0 paid
    // and 30 open.
    const paidAmount = ['paid', 'refunded'].includes(status)
      ? owed
      : status === 'partial'
        ? roundMoney(owed / 2)
        : 0;
    const paymentMethod = dice.pick(['cash', 'cash', 'debit_card', 'mobile_money']);
    return {
      _id,
      id: _id,
      invoiceId,
      invoiceNumber: `PHI-${20_000 + COUNT - at}`,
      orderNumber: `SO-${8_000 + COUNT - at}`,
      patientId: patient._id,
      patientName: patient.fullName,
      mrn: patient.mrn,
      gender: patient.gender,
      age: Math.floor(yearsOf(patient)),
      billingStatus: status,
      lineItems,
      ...sums,
      paidAmount,
      paymentMethod,
      balanceAmount: status === 'refunded' ? 0 : roundMoney(owed - paidAmount),
      payments:
        paidAmount > 0
          ? [{ id: sampleId('sale payment', at), paidAt: createdAt, paymentMethod, amount: paidAmount }]
          : [],
      ...(status === 'paid' && { paidAt: createdAt }),
      payers: payer ? [payer] : [],
      createdAt,
      updatedAt: createdAt,
      facilityId: pharmacy._id,
    };
  }).reverse();
}

/**
 * One for each scheme, in the order of SCHEMES.
 */
const BATCHES = ['submitted', 'adjudicated', 'acknowledged', 'rejected'];

export const claimBatches = (sample: Sample): object[] =>
  BATCHES.map((status, index) => {
    // Batches count from 1, as `sales` does with `1 + scheme`; the second scheme is in batch 2,
    // with number CB-702.
    const at = index + 1;
    const _id = claimBatchId(at);
    const claims = sample.rows<Sale>('ehr/pharmacy-sales').flatMap(sale => {
      // Sales without a payer, or not yet claimed, find nothing and drop out of the list. A batch
      // without claims is still made, with a count and a total of 0.
      const payer = sale.payers.find(each => each.claimBatchId === _id);
      return payer
        ? [
            {
              invoiceNumber: sale.invoiceNumber,
              patientName: sale.patientName,
              amount: payer.coveredAmount,
            },
          ]
        : [];
    });
    const scheme = payerSchemes()[index]!;
    return {
      _id,
      id: _id,
      batchNumber: `CB-${700 + at}`,
      schemeId: scheme._id,
      schemeName: scheme.name,
      payerName: scheme.payerName,
      status,
      claims,
      claimCount: claims.length,
      totalAmount: roundMoney(claims.reduce((sum, each) => sum + each.amount, 0)),
      createdAt: sample.time(-8 - at * 6, 16),
      facilityId: pharmacy._id,
    };
  });

export const remittances = (sample: Sample): object[] =>
  [2, 3].map(at => {
    const _id = sampleId('remittance', at);
    // Found by position: remittance 2 reads the second row, so the rows have to stand in the order
    // of BATCHES. If the row is absent, `amount` is undefined.
    const batch = sample.rows('ehr/pharmacy-claim-batches')[at - 1];
    return {
      _id,
      id: _id,
      referenceNumber: `EFT-${55_100 + at}`,
      claimBatchId: claimBatchId(at),
      batchNumber: `CB-${700 + at}`,
      amount: batch?.totalAmount,
      status: at === 2 ? 'draft' : 'posted',
      createdAt: sample.time(-at * 2, 11),
      facilityId: pharmacy._id,
    };
  });
