import { apiClient, type GetOptions } from '#core/http/apiClient';
import type { WaitingChange } from '#core/http/waitingChanges';
import { isTaken, waitingWrites } from '#core/http/waitingWrites';
import {
  asNumber,
  asText,
  expectList,
  expectRecord,
  type Fields,
  firstOf,
  idOf,
  recordOrNone,
} from '#core/kit/answers';
import { sumMoney, timesMoney } from '#core/kit/cents';
import { dateOnly } from '#core/kit/dates';
import { texts } from '#core/kit/records';
import { getSyncUser } from '#core/offline/syncUser';
import { billing } from './billingCalls';
import {
  type BillingPatient,
  type ChargeEncounterType,
  chargeEncounterType,
  patientsByEncounter,
} from './facilityPatients';

/** One service charged to a visit or stay. */
export interface ChargeItem {
  id: string;
  category: string;
  description: string;
  serviceCode: string;
  quantity: number;
  unitPrice: number;
  netAmount: number;
  serviceDate: string;
  payerType: string;
  notes: string;
  voidReason: string;
  /** "voided", or as the server calls it. */
  status: string;
  /** It waits on this device. */
  _isLocal: boolean;
  /** The server would not have it. */
  _syncFailed: boolean;
  _syncError: string;
}

export interface NewCharge extends Fields {
  encounterId: string;
  encounterType: string;
  patientId: string;
  category: string;
  description: string;
  quantity: number;
  unitPrice: number;
  serviceDate: string;
  payerType: string;
}

/** What one visit or stay has run up. */
export interface ChargeAccount {
  encounterId: string;
  encounterType: string;
  patientId: string;
  patientName: string;
  mrn: string;
  dateOfBirth: string;
  dateOfBirthEstimated: boolean;
  gender: string;
  place: string;
  /** When the patient has left: nobody asks them at the bed any more. */
  endedAt: string;
  chargeCount: number;
  runningTotal: number;
  status: string;
}

export interface ChargeSummary {
  totalAmount: number;
  chargesCount: number;
  /** Deposits that are not used yet, where the server tells. */
  depositAmount?: number;
  /** Days in a bed that count already, though nobody has charged them yet. */
  openBedDays?: number;
  openBedAmount?: number;
  /** What waits on this device and counts already, though no invoice would hold it. */
  unsentCount?: number;
  unsentAmount?: number;
  /** "ready" once no more can be charged. */
  status: string;
}

/** Where the server could not add them up. */
export function summaryOfCharges(charges: readonly ChargeItem[]): ChargeSummary {
  const open = charges.filter(
    ({ status, _syncFailed }) => status !== 'voided' && status !== 'billed' && !_syncFailed,
  );
  const unsent = open.filter(({ _isLocal }) => _isLocal);
  return {
    totalAmount: sumMoney(open.map(({ netAmount }) => netAmount)),
    chargesCount: open.length,
    unsentCount: unsent.length,
    unsentAmount: sumMoney(unsent.map(({ netAmount }) => netAmount)),
    status: '',
  };
}

const chargeOf = (record: Fields): ChargeItem => {
  const quantity = asNumber(record.quantity) ?? 1;
  const unitPrice = asNumber(record.unitPrice) ?? 0;
  return {
    id: idOf(record),
    category: asText(record.category),
    description: asText(record.description),
    serviceCode: asText(record.serviceCode),
    quantity,
    unitPrice,
    netAmount: asNumber(firstOf(record.netAmount, record.totalPrice)) ?? timesMoney(unitPrice, quantity),
    serviceDate: dateOnly(asText(record.serviceDate)),
    payerType: asText(record.payerType),
    notes: asText(record.notes),
    voidReason: asText(record.voidReason),
    status: asText(record.status).toLowerCase(),
    _isLocal: Boolean(record._isLocal || record._offlineQueued),
    _syncFailed: Boolean(record._syncFailed),
    _syncError: asText(record._syncError),
  };
};

const accountOf = (record: Fields): ChargeAccount => ({
  encounterId: asText(firstOf(record.encounterId, record.id)),
  encounterType: asText(record.encounterType),
  patientId: asText(record.patientId),
  patientName: asText(record.patientName),
  mrn: asText(record.mrn),
  dateOfBirth: asText(record.dateOfBirth),
  dateOfBirthEstimated: record.dateOfBirthEstimated === true,
  gender: asText(record.gender),
  place: [record.ward, record.bedNumber].map(asText).filter(Boolean).join(', '),
  endedAt: asText(record.endedAt),
  chargeCount: asNumber(record.chargeCount) ?? 0,
  runningTotal: asNumber(record.runningTotal) ?? 0,
  status: asText(record.status).toLowerCase(),
});

/** Each visit once: of two accounts the one with more charges counts, then the one with the larger sum. */
function oneAccountEach(accounts: readonly ChargeAccount[]): ChargeAccount[] {
  const kept = new Map<string, ChargeAccount>();
  for (const account of accounts) {
    const known = kept.get(account.encounterId);
    const more =
      known && (account.chargeCount - known.chargeCount || account.runningTotal - known.runningTotal);
    if (account.encounterId && (more === undefined || more > 0)) kept.set(account.encounterId, account);
  }
  return [...kept.values()];
}

/** Servers may know an account by its visit alone; without its patient it could be anybody's. */
export const namedAccounts = (
  accounts: readonly ChargeAccount[],
  present: ReadonlyMap<string, BillingPatient>,
): ChargeAccount[] =>
  accounts.map(account => {
    const patient = account.patientName ? undefined : present.get(account.encounterId);
    if (!patient || (account.patientId && account.patientId !== patient._id)) return account;
    const { _id: patientId, patientName, mrn, dateOfBirth, dateOfBirthEstimated, gender } = patient;
    return {
      ...account,
      patientId,
      patientName,
      mrn: asText(mrn),
      dateOfBirth: asText(dateOfBirth),
      dateOfBirthEstimated,
      gender: asText(gender),
    };
  });

const CHARGES = { collection: 'charge-items' };

/** Charges of this device that their server does not have yet. */
const unsentCharges = async () =>
  (await waitingWrites()).changes.filter(
    change =>
      change.collection === CHARGES.collection &&
      change.kind === 'new' &&
      !change.refused &&
      !isTaken(change),
  );

async function unsentOf(encounterId: string): Promise<{ count: number; amount: number }> {
  const own = (await unsentCharges()).filter(({ fields }) => fields.encounterId === encounterId);
  return { count: own.length, amount: sumMoney(own.map(({ fields }) => chargeOf(fields).netAmount)) };
}

/** An invoice holds what its server knows, and a closed account takes nothing more: what waits here goes first. */
export async function sendChargesFirst(encounterId: string): Promise<void> {
  const isOwn = ({ fields, userId }: WaitingChange) =>
    fields.encounterId === encounterId && userId === getSyncUser('ehr');
  if (!(await unsentCharges()).some(isOwn)) return;
  await apiClient.syncPending({ force: true });
  if ((await unsentCharges()).some(isOwn))
    throw new Error(
      'A charge that you posted here could not be sent yet, and would be missing. Please try again.',
    );
}

const accountsAt =
  (route: 'listChargeAccounts' | 'listReadyForInvoiceAccounts') =>
  async (signal?: AbortSignal, options?: GetOptions): Promise<ChargeAccount[]> => {
    const answer = await billing.read(route, [], {}, signal, options);
    const accounts = oneAccountEach(expectList(answer, 'accounts').map(accountOf));
    if (accounts.every(({ patientName }) => patientName)) return accounts;
    return namedAccounts(accounts, await patientsByEncounter(signal).catch(() => new Map()));
  };

const voidedDaysIn = texts('voidedDays');

/** What is charged to visits and stays until there is an invoice. */
export const chargesService = {
  listChargeAccounts: async (signal?: AbortSignal): Promise<ChargeAccount[]> => {
    const accounts = await accountsAt('listChargeAccounts')(signal);
    return Promise.all(
      accounts.map(async account => {
        const { count, amount } = await unsentOf(account.encounterId);
        if (count === 0) return account;
        const runningTotal = sumMoney([account.runningTotal, amount]);
        return { ...account, chargeCount: account.chargeCount + count, runningTotal };
      }),
    );
  },
  listReadyForInvoiceAccounts: accountsAt('listReadyForInvoiceAccounts'),
  listEncounterCharges: async (
    encounterId: string,
    includeVoided: boolean,
    signal?: AbortSignal,
  ): Promise<ChargeItem[]> => {
    const answer = await billing.read('listEncounterCharges', [encounterId], { includeVoided }, signal, {
      ...CHARGES,
      fits: charge => charge.encounterId === encounterId,
    });
    const charges = expectList(answer, 'charges').map(chargeOf);
    return includeVoided ? charges : charges.filter(charge => charge.status !== 'voided');
  },
  async getEncounterChargeSummary(encounterId: string, signal?: AbortSignal): Promise<ChargeSummary> {
    const answer = await billing.read('getEncounterChargeSummary', [encounterId], {}, signal);
    const summary = expectRecord(answer);
    const unsent = await unsentOf(encounterId);
    return {
      totalAmount: sumMoney([asNumber(firstOf(summary.totalAmount, summary.total)) ?? 0, unsent.amount]),
      chargesCount: (asNumber(firstOf(summary.chargesCount, summary.chargeCount)) ?? 0) + unsent.count,
      unsentCount: unsent.count,
      unsentAmount: unsent.amount,
      depositAmount: asNumber(summary.depositAmount),
      openBedDays: asNumber(summary.openBedDays),
      openBedAmount: asNumber(summary.openBedAmount),
      status: asText(summary.status).toLowerCase(),
    };
  },
  async getActiveEncounter(
    patientId: string,
    signal?: AbortSignal,
  ): Promise<{ encounterId: string; encounterType?: ChargeEncounterType } | undefined> {
    const visit = recordOrNone(await billing.read('getActiveEncounter', [patientId], {}, signal));
    const encounterId = asText(firstOf(visit?.encounterId, idOf(visit)));
    return encounterId
      ? { encounterId, encounterType: chargeEncounterType(visit?.encounterType) }
      : undefined;
  },

  /** Without a connection it waits, and stands in its account. */
  postCharge: (charge: NewCharge, patientName?: string): Promise<unknown> =>
    billing.write('postCharge', [], charge, {
      ...CHARGES,
      localOnlyFields: { status: 'posted', patientName, inWords: `Charge: ${charge.description}` },
    }),
  voidCharge: (id: string, reason: string): Promise<unknown> =>
    billing.online('voidCharge', [id], { reason }, CHARGES),
  /** Answers how many days were charged and, where none was open, those whose charges were voided. */
  postBedDayCharges: async (
    encounterId: string,
    alsoVoided = false,
  ): Promise<{ posted: number; voidedDays: string[] }> => {
    const body = alsoVoided ? { alsoVoided } : {};
    const answer = expectRecord(await billing.online('postBedDayCharges', [encounterId], body, CHARGES));
    return { posted: asNumber(answer.posted) ?? 0, voidedDays: voidedDaysIn(answer) };
  },
  async markReadyForInvoice(encounterId: string): Promise<void> {
    await sendChargesFirst(encounterId);
    await billing.online('markReadyForInvoice', [encounterId], {}, CHARGES);
  },
};
