import { asNumber, asText, type Fields, firstOf, idOf, recordOf } from '#core/kit/answers';
import { lisAuthService } from '#core/lab/labSignIn';
import { clearLisAuth } from '#core/lab/lisClient';
import { createUuid } from '#core/offline/offlineWrites';
import { registerFacility } from '#core/session/sessionStore';
import {
  clearFormerSessions,
  type LabUser,
  laboratoryIdOf,
  rememberLabUser,
  scopeCacheToLab,
  storeLabContext,
} from './labContext';
import { createLabMenu, type LabEquipmentSelection } from './labMenu';
import { codeOf } from './labSetupRules';

/** What the steps of the set-up have gathered. */
export interface LabWizardData {
  facilityInfo: Fields;
  equipment?: LabEquipmentSelection;
}

export interface LabSetupResult {
  /** The new administrator, signed in; none when they have to sign in themselves. */
  user: LabUser | undefined;
  /** Whom the sign-in form names then. */
  loginHint: string;
  /** What was chosen and could not be created. */
  missing: string[];
}

const NO_ID = 'Laboratory was created but no ID was returned. Please contact support.';

interface LabFacts {
  name: string;
  email: string;
  password: string;
  info: Fields;
}

const texts = (info: Fields, ...names: string[]) =>
  Object.fromEntries(names.flatMap(name => (info[name] ? [[name, info[name]]] : [])));

/** Signs in; a server that asks for a code first leaves that to the sign-in form. */
async function signIn({ email, password }: LabFacts): Promise<LabUser | undefined> {
  const session = await lisAuthService.login(email, password);
  if (session.requires2FA) return undefined;
  return session.user ?? recordOf(await lisAuthService.getProfile().catch(() => undefined));
}

async function registerOnHealthRecords({ name, email, password, info }: LabFacts): Promise<string> {
  const { adminUsername } = await registerFacility({
    facilityInfo: {
      hospitalName: name,
      facilityType: 'lab',
      phoneNumber: asText(info.phoneNumber),
      emailAddress: email,
      address: info.address ?? '',
      latitude: asNumber(info.latitude),
      longitude: asNumber(info.longitude),
      ...texts(info, 'regionCode', 'districtCode'),
    },
    systemConfig: {
      slotDuration: 30,
      advanceBookingDays: 30,
      allowOverlapping: false,
      mrnPrefix: 'LAB',
      enableDuplicateCheck: true,
    },
    securitySettings: {
      password,
      adminFirstName: asText(info.adminFirstName),
      adminLastName: asText(info.adminLastName),
      adminUsername: asText(info.adminUsername) || undefined,
      sessionTimeout: 30,
      require2FA: false,
      currency: asText(info.currency) || 'USD',
      taxRate: asNumber(info.taxRate) ?? 0,
    },
  });
  return adminUsername || email;
}

/** A laboratory whose administrator could not be created yet: the next try goes on with it. */
let unfinished: { name: string; email: string; laboratoryId: string } | undefined;

/** The last try to create one, which may have worked though its answer was lost. */
let tried = { text: '', key: '' };

function keyOf(setup: Fields): string {
  const text = JSON.stringify(setup);
  if (text !== tried.text) tried = { text, key: createUuid() };
  return tried.key;
}

async function createLaboratory({ name, email, info }: LabFacts): Promise<string> {
  if (unfinished?.name === name && unfinished.email === email) return unfinished.laboratoryId;
  const setup = {
    name,
    code: codeOf(name, 10, 'LAB'),
    type: asText(info.labType) || 'clinical',
    latitude: asNumber(info.latitude),
    longitude: asNumber(info.longitude),
    ...texts(info, 'address', 'regionCode', 'districtCode', 'licenseNumber'),
    ...texts(info, 'accreditationType', 'accreditationNumber', 'operatingHours'),
    ...(info.phoneNumber ? { phone: info.phoneNumber } : {}),
    ...(email && { email }),
    currency: asText(info.currency) || 'USD',
    taxRate: asNumber(info.taxRate) ?? 0,
  };
  const answer = await lisAuthService.setupLaboratory(setup, keyOf(setup));
  const record = recordOf(answer);
  const laboratoryId = idOf(record) || asText(firstOf(record?.laboratoryId, answer.laboratoryId));
  if (!laboratoryId) throw new Error(NO_ID);
  unfinished = { name, email, laboratoryId };
  return laboratoryId;
}

/** Creates the administrator and signs them in; undefined when the server wants a code first. */
async function openAccount(facts: LabFacts, laboratoryId: string): Promise<LabUser | undefined> {
  const { email, password, info } = facts;
  const refusal = await lisAuthService
    .register({
      email,
      password,
      firstName: info.adminFirstName,
      lastName: info.adminLastName,
      username: asText(info.adminUsername) || email.split('@')[0],
      role: 'ADMIN',
      laboratoryId,
    })
    .then(
      () => undefined,
      (error: unknown) => error,
    );
  const user = await signIn(facts).catch(() => undefined);
  // Refused, they may still have an account from an earlier try; any other belongs to another laboratory.
  if (refusal && (!user || laboratoryIdOf(user) !== laboratoryId)) {
    clearLisAuth();
    throw refusal;
  }
  unfinished = undefined;
  return user;
}

/**
 * Creates a laboratory on both servers and signs its administrator in. It fails where the laboratory or its
 * administrator could not be created; a department, test or device that is missing is only told.
 */
export async function runLabSetup(
  { facilityInfo: info }: LabWizardData,
  selection: LabEquipmentSelection,
): Promise<LabSetupResult> {
  const facts: LabFacts = {
    name: asText(firstOf(info.labName, info.facilityName, info.hospitalName)) || 'Laboratory',
    email: asText(info.emailAddress),
    password: asText(info.adminPassword),
    info,
  };
  const loginHint = await registerOnHealthRecords(facts);
  rememberLabUser(facts.email);
  const laboratoryId = await createLaboratory(facts);
  clearFormerSessions();
  const first = await openAccount(facts, laboratoryId);
  if (!first) return { user: undefined, loginHint, missing: [] };

  const contactPerson = `${asText(info.adminFirstName)} ${asText(info.adminLastName)}`.trim();
  await lisAuthService
    .completeSetup(laboratoryId, {
      setupComplete: true,
      contactPerson,
      contactEmail: facts.email,
      contactPhone: info.phoneNumber,
    })
    .catch(() => {});
  const missing = await createLabMenu(selection);

  // A session from before the laboratory was complete may lack its rights, so a fresh one takes its place.
  try {
    await lisAuthService.logout();
    clearFormerSessions();
    const user = await signIn(facts);
    if (!user) return { user, loginHint, missing };
    scopeCacheToLab(user);
    await storeLabContext(user, facts.name);
    return { user, loginHint, missing };
  } catch {
    return { user: undefined, loginHint, missing };
  }
}
