import { API_BASE_URL } from '#core/config/settings';
import { ApiError, isOfflineError, statusOf } from '#core/http/ApiError';
import { exchange } from '#core/http/exchange';
import { asText, type Fields, firstOf, idOf, isRecord, listOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { postAuthJson } from './authCalls';
import { type FacilityRecord, facilityIdOf } from './facilityRecord';
import { type Registration, registrationBody } from './registrationBody';
import { writeKey } from './sessionKeys';

const OUT_OF_REACH = 'Unable to reach the server. Please check your internet connection and try again.';
const NAME_TAKEN =
  'A facility with this name already exists. Please use a different name or contact support.';

export interface RegisteredFacility {
  /** The server's answer, or the record of the facility that was already registered. */
  facility: Fields;
  facilityId: string;
  adminUsername: string;
  adminFirstName?: string;
  adminLastName?: string;
  facilityName: string;
  departments: unknown[];
  /**
   * It was registered before: by an earlier attempt whose answer was lost, or by somebody else. Nobody has an
   * account there from what was typed now, and nothing of it is stored.
   */
  existed: boolean;
}

const sameText = (one: unknown, other: unknown) =>
  asText(one).trim() !== '' && asText(one).trim().toLowerCase() === asText(other).trim().toLowerCase();

/**
 * The facility that an earlier attempt of the same set-up has registered. Name and e-mail address must both
 * match: a name alone may be anybody's.
 */
async function findOwnFacility({
  hospitalName,
  emailAddress,
}: Registration['facilityInfo']): Promise<Fields> {
  const url = `${API_BASE_URL}/facilities?search=${encodeURIComponent(hospitalName)}&limit=5`;
  const answer = await exchange(url, {}, { timeoutMs: 10_000 }).catch(() => undefined);
  const found = answer?.ok ? listOf(answer.body, 'facilities') : [];
  const own = found.find(({ name, email }) => sameText(name, hospitalName) && sameText(email, emailAddress));
  if (!own) throw new ApiError(NAME_TAKEN, { status: 409 });
  return own;
}

async function register(input: Registration): Promise<{ answer: Fields; existed: boolean }> {
  try {
    return { answer: await postAuthJson('/facilities', registrationBody(input)), existed: false };
  } catch (error) {
    const status = statusOf(error);
    if (status === undefined || isOfflineError(error)) {
      throw new ApiError(OUT_OF_REACH, { isOffline: true });
    }
    // Another name would not help against an e-mail address or a user name that is taken.
    if (status !== 409 || /e-?mail|user ?name/i.test(apiErrorMessage(error, ''))) throw error;
    return { answer: await findOwnFacility(input.facilityInfo), existed: true };
  }
}

function storeFacts({ facilityInfo, securitySettings }: Registration, name: string, type?: string): void {
  if (securitySettings.currency) writeKey('velto_currency', securitySettings.currency);
  writeKey('velto_facility_name', name);
  if (type) writeKey('velto_facility_type', type);
  if (facilityInfo.hasBirthManagement !== undefined) {
    writeKey('velto_birth_management', String(Boolean(facilityInfo.hasBirthManagement)));
  }
}

/** Registers a facility with its first administrator, who signs in afterwards. */
export async function registerFacility(input: Registration): Promise<RegisteredFacility> {
  const { facilityInfo, securitySettings } = input;
  const { answer, existed } = await register(input);
  const record = isRecord(answer.data) ? answer.data : answer;
  const facility: FacilityRecord = isRecord(record.facility) ? record.facility : record;
  const admin = [record.admin, answer.admin].find(isRecord) ?? {};

  const facilityName = asText(facility.name) || facilityInfo.hospitalName;
  if (!existed)
    storeFacts(input, facilityName, asText(facility.organizationType) || facilityInfo.facilityType);
  return {
    facility: answer,
    facilityId: facilityIdOf(record) || idOf(facility) || idOf(answer),
    adminUsername: asText(firstOf(admin.username, admin.email, facilityInfo.emailAddress)),
    adminFirstName: asText(admin.firstName) || securitySettings.adminFirstName,
    adminLastName: asText(admin.lastName) || securitySettings.adminLastName,
    facilityName,
    departments: Array.isArray(facility.provisionedDepartments) ? facility.provisionedDepartments : [],
    existed,
  };
}
