import { apiClient } from '#core/http/apiClient';
import {
  asNumber,
  asText,
  expectList,
  expectRecord,
  type Fields,
  firstOf,
  idOf,
  inside,
  isRecord,
  recordOf,
  writtenRecord,
} from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { lisClient } from '#core/lab/lisClient';
import { forgetDefaultLaboratories } from '#core/session/defaultLaboratory';
import {
  billingCurrencyOf,
  type FacilityRecord,
  facilityNameOf,
  facilityTypeOf,
  taxRateOf,
} from '#core/session/facilityRecord';

const onlineOnly = { noOffline: true };

export interface LaboratoryRef {
  id: string;
  name: string;
}
export type PharmacyRef = LaboratoryRef;

function toLaboratoryRef(value: unknown): LaboratoryRef | undefined {
  const id = idOf(value);
  const name = isRecord(value) ? asText(value.name) : '';
  return id && name ? { id, name } : undefined;
}

const refsOf = (rows: unknown[]) => rows.map(toLaboratoryRef).filter(each => each !== undefined);

/** What holds for a whole facility, as its record says. */
export interface FacilitySettings {
  name: string;
  hasBirthManagement: boolean;
  hasDeathManagement: boolean;
  currency: string;
  /** Unknown where the record names none, which is not a rate of zero. */
  taxRate: number | undefined;
  /** Higher discounts need an approval; without it all are allowed. */
  discountApprovalThreshold: number | undefined;
}

function settingsOf(answer: unknown): FacilitySettings {
  const facility = expectRecord<FacilityRecord>(answer, 'facility');
  const billing = inside(inside(facility.settings).billing);
  const { hasBirthManagement, hasDeathManagement } = facility;
  return {
    name: facilityNameOf(facility),
    // Facilities that never said so register births when they are hospitals, and deaths in any case.
    hasBirthManagement: hasBirthManagement ?? facilityTypeOf(facility) === 'hospital',
    hasDeathManagement: hasDeathManagement !== false,
    currency: billingCurrencyOf(facility) || asText(facility.currency),
    taxRate: asNumber(taxRateOf(facility)),
    discountApprovalThreshold: asNumber(
      firstOf(facility.discountApprovalThreshold, billing.discountApprovalThreshold),
    ),
  };
}

/** Prescriptions that wait for a pharmacy. */
export interface WaitingPrescriptions {
  pharmacyId: string;
  /** Empty for those that go to no pharmacy. */
  pharmacyName: string;
  /** How many of them can still be taken back. */
  movable: number;
}

/** Stands for prescriptions that were written while no pharmacy was linked. */
export const UNROUTED_PHARMACY_ID = '__unrouted__';

export interface WaitingPrescriptionsSummary {
  /** Those at the pharmacy that is linked now. */
  linked: WaitingPrescriptions | undefined;
  elsewhere: WaitingPrescriptions[];
  unrouted: number;
}

function waitingOf(value: unknown): WaitingPrescriptions | undefined {
  if (!isRecord(value)) return undefined;
  const pharmacyId = asText(firstOf(value.pharmacyId, value._id, value.id));
  const movable = asNumber(value.movable);
  if (!pharmacyId || movable === undefined) return undefined;
  return { pharmacyId, pharmacyName: asText(firstOf(value.pharmacyName, value.name)), movable };
}

/** What waits outside the linked pharmacy, for whoever has just linked it. */
export const waitingOutside = ({ elsewhere, unrouted }: WaitingPrescriptionsSummary) => [
  ...elsewhere.filter(({ movable }) => movable > 0),
  ...(unrouted > 0 ? [{ pharmacyId: UNROUTED_PHARMACY_ID, pharmacyName: '', movable: unrouted }] : []),
];

/** Somebody's word that another party agrees to the link: it leaves nothing on this device. */
export interface PartnerAccount {
  email: string;
  password: string;
}

const change = (facilityId: string, setting: string, body: Fields): Promise<unknown> =>
  apiClient.patch(`${path`/facilities/${facilityId}`}/${setting}`, body, {
    ...onlineOnly,
    collection: setting,
  });

const link = (address: string, collection: string, { email, password }: PartnerAccount): Promise<unknown> =>
  apiClient.patch(address, { email, password }, { ...onlineOnly, confidential: true, collection });

/** Settings of one facility, which its administrators change one by one. */
export const facilitySettingsService = {
  getById: (facilityId: string, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get(path`/facilities/${facilityId}`, undefined, { ...onlineOnly, signal }),
  getSettings: async (facilityId: string, signal?: AbortSignal): Promise<FacilitySettings> =>
    settingsOf(await facilitySettingsService.getById(facilityId, signal)),
  rename: (facilityId: string, name: string): Promise<unknown> => change(facilityId, 'name', { name }),
  setBirthManagement: (facilityId: string, enabled: boolean): Promise<unknown> =>
    change(facilityId, 'birth-management', { enabled }),
  setDeathManagement: (facilityId: string, enabled: boolean): Promise<unknown> =>
    change(facilityId, 'death-management', { enabled }),
  setBilling: (facilityId: string, billing: { currency: string; taxRate: number }): Promise<unknown> =>
    change(facilityId, 'billing', billing),
  /** `null` allows any discount. */
  setDiscountLimit: (facilityId: string, discountApprovalThreshold: number | null): Promise<unknown> =>
    change(facilityId, 'discount-approval-threshold', { discountApprovalThreshold }),

  /** Whether everybody in the wards gets a task for the daily visit by itself. */
  getAutoWardRoundTasks: async (facilityId: string, signal?: AbortSignal): Promise<boolean> =>
    Boolean(expectRecord(await facilitySettingsService.getById(facilityId, signal)).autoWardRoundTasks),
  setAutoWardRoundTasks: (facilityId: string, enabled: boolean): Promise<unknown> =>
    change(facilityId, 'auto-ward-round-tasks', { enabled }),

  /** The pharmacy that gets the facility's prescriptions by itself, if any. */
  getLinkedPharmacy: async (facilityId: string, signal?: AbortSignal): Promise<PharmacyRef | undefined> => {
    const address = path`/facilities/${facilityId}/linked-pharmacy`;
    const body = recordOf(await apiClient.get(address, undefined, { ...onlineOnly, signal })) ?? {};
    return toLaboratoryRef(firstOf(body.pharmacy, body.linkedPharmacy, body));
  },
  linkPharmacy: (facilityId: string, pharmacyId: string, account: PartnerAccount): Promise<unknown> =>
    link(path`/facilities/${facilityId}/linked-pharmacy/${pharmacyId}`, 'linked-pharmacy', account),
  unlinkPharmacy: (facilityId: string): Promise<unknown> =>
    apiClient.delete(path`/facilities/${facilityId}/linked-pharmacy`, {
      ...onlineOnly,
      collection: 'linked-pharmacy',
    }),
  getPharmacies: async (signal?: AbortSignal): Promise<PharmacyRef[]> =>
    refsOf(
      expectList(
        await apiClient.get('/facilities/external-pharmacy-list', undefined, { _noMerge: true, signal }),
        'pharmacies',
        'facilities',
      ),
    ),
  /** Prescriptions that nobody has begun with, by the pharmacy where they wait. */
  getWaitingPrescriptions: async (signal?: AbortSignal): Promise<WaitingPrescriptionsSummary> => {
    const answer = await apiClient.get('/pharmacy/linked-pharmacy/waiting', undefined, {
      ...onlineOnly,
      signal,
    });
    const { linked, elsewhere, unrouted } = expectRecord(answer);
    const others = Array.isArray(elsewhere) ? elsewhere : [];
    return {
      linked: waitingOf(linked),
      elsewhere: others.map(waitingOf).filter(each => each !== undefined),
      unrouted: asNumber(unrouted) ?? 0,
    };
  },
  /** Sends what waits at a pharmacy back to those who prescribed it. */
  returnWaitingPrescriptions: async (
    pharmacyId: string,
  ): Promise<{ returned: number | undefined; total: number | undefined }> => {
    const answer = await apiClient.post(
      '/pharmacy/linked-pharmacy/waiting/return',
      { pharmacyId },
      { ...onlineOnly, collection: 'linked-pharmacy' },
    );
    const { returned, total } = writtenRecord<Fields>(answer);
    return { returned: asNumber(returned), total: asNumber(total) };
  },

  /** Where the facility sends its samples by itself; nothing where it has not chosen. */
  getDefaultLaboratory: async (
    facilityId: string,
    signal?: AbortSignal,
  ): Promise<LaboratoryRef | undefined> => {
    const address = path`/facilities/${facilityId}/default-laboratory`;
    const body = recordOf(await apiClient.get(address, undefined, { ...onlineOnly, signal })) ?? {};
    const record = firstOf(body.laboratory, body.defaultLaboratory);
    // An answer without a name has the identifier of the setting, not that of a laboratory.
    const named = toLaboratoryRef(record ?? body);
    if (named) return named;
    const id = idOf(record) || asText(firstOf(body.defaultLaboratoryId, body.laboratoryId));
    if (!id) return undefined;
    return (await facilitySettingsService.getAllLaboratories(signal)).find(each => each.id === id);
  },
  /** The identifier alone, which is known also of a laboratory that no list holds. */
  getDefaultLaboratoryId: async (facilityId: string, signal?: AbortSignal): Promise<string> => {
    const address = path`/facilities/${facilityId}/default-laboratory`;
    const body = recordOf(await apiClient.get(address, undefined, { ...onlineOnly, signal })) ?? {};
    return asText(firstOf(body.laboratoryId, body.defaultLaboratoryId)) || idOf(body.laboratory);
  },
  linkLaboratory: async (
    facilityId: string,
    laboratoryId: string,
    account: PartnerAccount,
  ): Promise<unknown> => {
    const address = path`/facilities/${facilityId}/default-laboratory/${laboratoryId}`;
    const answer = await link(address, 'default-laboratory', account);
    forgetDefaultLaboratories();
    return answer;
  },
  getAllLaboratories: async (signal?: AbortSignal): Promise<LaboratoryRef[]> =>
    refsOf(
      expectList(
        await lisClient.get('/laboratory/all-list', undefined, { ...onlineOnly, signal }),
        'laboratories',
      ),
    ),
};
