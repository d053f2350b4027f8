import { ApiError, CHANGED_MEANWHILE } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { type DecidedOn, isChangedMeanwhile } from '#core/http/decisions';
import {
  asNumber,
  asText,
  expectList,
  expectRecord,
  type Fields,
  inside,
  listOf,
  writtenRecord,
} from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent, readOfFacility } from '#core/session/facilityReads';
import { type Bed, bedOf } from './bed';
import {
  allocationOf,
  type BedAllocation,
  type BedSearchAnswer,
  type InpatientTransfer,
  transferOf,
  type Ward,
  wardOf,
} from './bedRecords';
import { liesIn, lyingIn, type PlacedPatient } from './inpatientAdmissionsService';
import { moving } from './placeChanges';
import { withWaitingDecisions, withWaitingPlacements } from './waitingPlacements';

export type { Bed } from './bed';
export type { BedAllocation, BedSearchAnswer, InpatientTransfer, Ward } from './bedRecords';

/** What a patient needs of a bed. Flags are sent only when they are needed. */
export interface BedCriteria {
  wardType?: string;
  bedType?: string;
  genderPolicy?: string;
  hasOxygen?: true;
  hasSuction?: true;
  hasMonitor?: true;
  hasVentilator?: true;
  floor?: string;
  building?: string;
  maxDailyRate?: number;
}

const rows =
  <Row>(rowOf: (record: Fields) => Row, ...names: string[]) =>
  (answer: unknown): Row[] =>
    expectList(answer, ...names).map(rowOf);
const wards = rows<Ward>(wardOf, 'wards');
const beds = (answer: unknown): Bed[] => bedOf.list(answer);
const allocations = rows<BedAllocation>(allocationOf, 'allocations');
const transfers = rows<InpatientTransfer>(transferOf, 'transfers');

/** A list of the facility, with what waits on this device. */
const list =
  <Row>(address: string, read: (answer: unknown) => Row[]) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<Row[]> =>
    read(await readOfFacility(address, query, { signal }));

/** Free beds, without those that somebody was given on this device. */
const listFree =
  (address: string) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<Bed[]> => {
    const found = await withWaitingPlacements(await listAsSent(address, beds)(query, signal));
    return found.filter(({ status }) => status === 'available');
  };

/** A list of the facility as the server cut it. */
const listAsSent =
  <Row>(address: string, read: (answer: unknown) => Row[]) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<Row[]> =>
    read(await readAsSent(address, query, signal));

const BEDS = '/bed-management/beds';
const WARDS = '/bed-management/wards';
const ALLOCATIONS = '/bed-management/allocations';

const ofWards = { collection: 'wards' };
const ofBeds = { collection: 'beds' };
const ward = (itemId: string) => ({ ...ofWards, itemId });
const bed = (itemId: string) => ({ ...ofBeds, itemId });
const allocation = (itemId: string) => ({ collection: 'allocations', itemId });

const DECIDED = { approve: 'approved', reject: 'rejected', revoke: 'revoked' } as const;
/** While it waits here, the request shows as decided and the bed as given away. */
const decide = (
  id: string,
  decision: keyof typeof DECIDED,
  body: object = {},
  patient?: PlacedPatient,
  decidedOn?: DecidedOn,
) =>
  apiClient.patch(`${path`/inpatient/transfers/${id}`}/${decision}`, body, {
    collection: 'transfers',
    itemId: id,
    localOnlyFields: { ...patient, status: DECIDED[decision] },
    decidedOn,
  });

/** Where the patient was as the wish was granted: a colleague may have moved them to intensive care since. */
function grantedIn(transfer: InpatientTransfer): DecidedOn | undefined {
  const bedNumber = asText(inside(transfer.fromBed).bedNumber);
  const admissionId = asText(transfer.admissionId);
  if (admissionId) return bedNumber ? liesIn(admissionId, bedNumber) : undefined;
  return transfer.requestType === 'admission' ? lyingIn(transfer.patientId, '') : undefined;
}

/** Whom a step of a bed is about. */
type Occupant = Pick<Bed, 'patientId' | 'patientName'>;

/** Somebody else may lie there by the time a step that waited is sent. */
const heldBy = (id: string, { patientId }: Occupant): DecidedOn => ({
  read: path`/bed-management/beds/${id}`,
  facts: { 'the patient in this bed is': [patientId, 'patientId', 'patient._id', 'patient.id'] },
});

/** By the time a cleaning is told, somebody else may have lain there, and the bed waits to be cleaned after them. */
const cleanedAfter = (id: string, departedAt: string): DecidedOn => ({
  read: path`/bed-management/beds/${id}`,
  facts: { 'the last patient left': [departedAt, 'departedAt'] },
  done: { 'the bed': ['available', 'status'] },
});

const readBed = async (id: string, signal?: AbortSignal) =>
  bedOf.one(await apiClient.get(path`/bed-management/beds/${id}`, undefined, { signal }));

const step = (id: string, name: string, body: object, rules: object = {}): Promise<unknown> =>
  moving(apiClient.patch(`${path`/bed-management/beds/${id}`}/${name}`, body, { ...bed(id), ...rules }));

const about = (id: string, occupant?: Occupant) =>
  occupant?.patientId
    ? { decidedOn: heldBy(id, occupant), localOnlyFields: { patientName: occupant.patientName } }
    : {};

async function searchAvailable(criteria: BedCriteria, signal?: AbortSignal): Promise<BedSearchAnswer> {
  const answer = await apiClient.get(`${BEDS}/search-available`, criteria, { noOffline: true, signal });
  const found = expectRecord<Fields>(answer);
  const part = (name: string): Bed[] => listOf(found[name]).map(bedOf);
  const [exactMatches, partialMatches, alternatives] = [
    part('exactMatches'),
    part('partialMatches'),
    part('alternatives'),
  ];
  const totalAvailable =
    asNumber(found.totalAvailable) ?? exactMatches.length + partialMatches.length + alternatives.length;
  return { exactMatches, partialMatches, alternatives, totalAvailable };
}

/** Wards, beds, who lies in them, and the moves between them. */
export const bedManagementService = {
  getOverview: async (query?: ReadQuery, signal?: AbortSignal) =>
    expectRecord<Fields>(await readOfFacility('/bed-management/overview', query, { signal })),
  /** With `icuBedsLeft`. */
  getIcuOverview: async (query?: ReadQuery, signal?: AbortSignal) =>
    expectRecord<Fields>(await readAsSent('/bed-management/overview/icu', query, signal)),

  /** Who holds which bed; with `patientId` those of one patient, `status` "all" with the beds they have left. */
  getAllocations: list(ALLOCATIONS, allocations),
  getPatientBedHistory: (patientId: string, signal?: AbortSignal): Promise<BedAllocation[]> =>
    listAsSent(path`/bed-management/patients/${patientId}/bed-history`, allocations)(undefined, signal),

  getPendingTransfers: list('/inpatient/transfers/pending', transfers),
  /** With the decisions that wait on this device. */
  getAllTransfers: async (query?: ReadQuery, signal?: AbortSignal): Promise<InpatientTransfer[]> =>
    withWaitingDecisions(await listAsSent('/inpatient/transfers/all', transfers)(query, signal)),
  /** The moves and requests of one patient. */
  getPatientTransfers: async (patientId: string, query?: ReadQuery, signal?: AbortSignal) =>
    transfers(
      await apiClient.get(
        '/inpatient/transfers/mine',
        { patientId, ...query },
        {
          _noMerge: true,
          signal,
        },
      ),
    ),

  getAll: list(BEDS, beds),
  getInactive: list(`${BEDS}/inactive`, beds),
  getAvailable: listFree(`${BEDS}/available`),
  getAvailableIcu: listFree(`${BEDS}/available/icu`),
  searchAll: listAsSent(`${BEDS}/all`, beds),
  getById: readBed,
  /** Needs the server: a bed that was free this morning helps nobody. */
  searchAvailable,

  /** With how many beds are in which state; `period` DAILY, WEEKLY or MONTHLY adds `admissionsInPeriod`. */
  getWards: list(WARDS, wards),
  getWardsPaginated: list(`${WARDS}/paginated`, wards),
  getInactiveWards: list(`${WARDS}/inactive`, wards),
  /** Those of `departmentIds`. */
  searchWardsByDepartment: listAsSent(`${WARDS}/department-search`, wards),
  getWardById: async (id: string, signal?: AbortSignal) =>
    wardOf(
      expectRecord(await apiClient.get(path`/bed-management/wards/${id}`, undefined, { signal }), 'ward'),
    ),
  /** The beds of one ward with who lies in them, also those who were given a bed here and wait to be sent. */
  getBedTiles: async (wardId: string, query?: ReadQuery, signal?: AbortSignal): Promise<Bed[]> => {
    const address = path`/bed-management/wards/${wardId}/bed-tiles`;
    return withWaitingPlacements(await listAsSent(address, beds)(query, signal));
  },

  allocateBed: (body: Fields): Promise<unknown> =>
    moving(apiClient.post(ALLOCATIONS, body, { collection: 'allocations' }), 'create'),
  /** Somebody else may need the bed at once, so this never waits on the device. */
  releaseBed: (id: string, body: object = {}): Promise<unknown> =>
    moving(
      apiClient.patch(path`/bed-management/allocations/${id}/release`, body, {
        ...allocation(id),
        noOffline: true,
      }),
    ),
  releaseAllocation: (id: string): Promise<unknown> => bedManagementService.releaseBed(id),

  approveTransfer: (
    transfer: InpatientTransfer,
    toBedId: string,
    patient?: PlacedPatient,
  ): Promise<unknown> => moving(decide(transfer.id, 'approve', { toBedId }, patient, grantedIn(transfer))),
  rejectTransfer: (id: string): Promise<unknown> => decide(id, 'reject'),
  revokeTransfer: (id: string): Promise<unknown> => decide(id, 'revoke'),

  create: async (body: Fields) => bedOf.written(await apiClient.post(BEDS, body, ofBeds)),
  createMultiple: (request: Fields): Promise<unknown> => apiClient.post(`${BEDS}/bulk`, request, ofBeds),
  update: (id: string, changes: Fields): Promise<unknown> =>
    apiClient.patch(path`/bed-management/beds/${id}`, changes, bed(id)),
  delete: (id: string): Promise<unknown> => apiClient.delete(path`/bed-management/beds/${id}`, bed(id)),
  /**
   * A bed that needs a terminal clean is free only once somebody has confirmed it. The last argument is the bed as it was
   * on the screen, which tells after whom it was cleaned. Not every list of beds does: what it left out is no change.
   */
  completeCleaning: (
    id: string,
    terminalCleaningConfirmed = false,
    { departedAt }: { departedAt?: string } = {},
  ): Promise<unknown> =>
    step(
      id,
      'complete-cleaning',
      { terminalCleaningConfirmed },
      { decidedOn: departedAt ? cleanedAfter(id, departedAt) : undefined },
    ).catch(async (error: unknown) => {
      const now = isChangedMeanwhile(error) && (await readBed(id).catch(() => undefined));
      // Since the last patient left, a colleague was faster: there is nothing to press again.
      if (now && !now.departedAt)
        throw new ApiError(`Bed ${now.bedNumber} has been marked clean already.`, {
          code: CHANGED_MEANWHILE,
        });
      throw error;
    }),
  markPendingDischarge: (id: string, occupant?: Occupant): Promise<unknown> =>
    step(id, 'mark-pending-discharge', {}, about(id, occupant)),
  markPatientDeparted: (id: string, wasInfectious = false, occupant?: Occupant): Promise<unknown> =>
    step(id, 'mark-patient-departed', { wasInfectious }, about(id, occupant)),

  createWard: async (body: Fields) =>
    wardOf(writtenRecord(await apiClient.post(WARDS, body, ofWards), 'ward')),
  /** `lists` as the person knew those that the changes replace as a whole. */
  updateWard: (id: string, changes: Fields, lists?: Record<string, unknown[]>): Promise<unknown> =>
    apiClient.patch(path`/bed-management/wards/${id}`, changes, { ...ward(id), lists }),
  deleteWard: (id: string): Promise<unknown> => apiClient.delete(path`/bed-management/wards/${id}`, ward(id)),
};
