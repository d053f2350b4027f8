/*
 * Holds the words and rules of a provider and turns records into forms and forms into what is
 * sent. formOf fills gaps in a record with defaults, checkProvider names what stops a save, and
 * providerToSend trims the texts and drops what the chosen connection, offer and way of signing in
 * don't use. CREDENTIALS ties form and sending together: the dialog draws its fields from it, and
 * providerToSend filters by it.
 */
import { vocabulary } from '#ui/badges/vocabulary';
import type { Problems } from '#ui/dialogs/useDraft';
import type {
  ProviderDraft,
  ProviderEndpoint,
  ProviderRecord,
  VeltoLab,
} from '../../services/diagnosticsProvidersService';

export const PROVIDER_TYPES = vocabulary({
  lab: ['Lab'],
  imaging: ['Imaging'],
  both: ['Lab + Imaging'],
});
export const PROVIDER_AUTH_TYPES = vocabulary({
  none: ['None'],
  api_key: ['API Key'],
  oauth2: ['OAuth2'],
  basic: ['Basic Auth'],
  mtls: ['Mutual TLS'],
});
export const PROVIDER_STATES = vocabulary({
  active: ['Active'],
  inactive: ['Switched off', 'neutral'],
});
export const TRANSPORTS = [
  { value: 'fhir', label: 'FHIR' },
  { value: 'rest', label: 'REST' },
  { value: 'hl7', label: 'HL7 v2' },
];

/** How the server reaches them: a laboratory on this platform, or any other system. */
export type Connection = 'velto' | 'external';

export interface ProviderForm {
  /**
   * Empty until somebody chooses; the rules below test for 'velto' and treat the rest alike.
   */
  connection: Connection | '';
  lab: VeltoLab | null;
  name: string;
  providerType: string;
  status: string;
  contactName: string;
  contactEmail: string;
  contactPhone: string;
  address: string;
  notes: string;
  labUrl: string;
  labTransport: string;
  imagingUrl: string;
  imagingTransport: string;
  authType: string;
  clientId: string;
  tokenUrl: string;
  username: string;
  /**
   * Empty for a stored provider, because formOf has no value to put here.
   */
  secret: string;
}

/**
 * The defaults for type, status and transports are repeated in formOf, so a change here has to be
 * made there too.
 */
export const NEW_PROVIDER: ProviderForm = {
  connection: '',
  lab: null,
  name: '',
  providerType: 'lab',
  status: 'active',
  contactName: '',
  contactEmail: '',
  contactPhone: '',
  address: '',
  notes: '',
  labUrl: '',
  labTransport: 'fhir',
  imagingUrl: '',
  imagingTransport: 'rest',
  authType: 'none',
  clientId: '',
  tokenUrl: '',
  username: '',
  secret: '',
};

/** What is stored of a provider; what only the server knows begins empty. */
export function formOf(provider: ProviderRecord): ProviderForm {
  const endpoint = (domain: string) => provider.endpoints?.find(each => each.domain === domain);
  const [lab, imaging] = [endpoint('lab'), endpoint('imaging')];
  const { veltoConnected, veltoFacilityId, veltoLabName } = provider;
  // The spread comes first, so whatever is not set below, such as clientId or secret, keeps its
  // empty start.
  return {
    ...NEW_PROVIDER,
    connection: veltoConnected ? 'velto' : 'external',
    lab: veltoFacilityId ? { id: veltoFacilityId, name: veltoLabName } : null,
    name: provider.name ?? '',
    providerType: provider.providerType ?? 'lab',
    status: provider.status ?? 'active',
    contactName: provider.contactName ?? '',
    contactEmail: provider.contactEmail ?? '',
    contactPhone: provider.contactPhone ?? '',
    address: provider.address ?? '',
    notes: provider.notes ?? '',
    labUrl: lab?.baseUrl ?? '',
    labTransport: lab?.transport ?? 'fhir',
    imagingUrl: imaging?.baseUrl ?? '',
    imagingTransport: imaging?.transport ?? 'rest',
    authType: provider.credentials?.[0]?.authType ?? 'none',
  };
}

/**
 * A rule that holds spreads false, which adds nothing, so a form without problems gives an empty
 * object. A name of blanks counts as missing.
 */
export const checkProvider = ({ connection, lab, name }: ProviderForm): Problems<ProviderForm> => ({
  ...(connection === 'velto' && !lab && { lab: 'Please choose a Velto laboratory to connect to' }),
  ...(!name.trim() && { name: 'Provider name is required' }),
});

/** Which values each way of signing in needs. */
export const CREDENTIALS: Record<string, readonly ('clientId' | 'tokenUrl' | 'username' | 'secret')[]> = {
  api_key: ['secret'],
  oauth2: ['clientId', 'tokenUrl', 'secret'],
  basic: ['username', 'secret'],
  mtls: ['clientId', 'secret'],
};

/**
 * Trims each text and leaves out blank ones: { address: ' Pier 2 ', notes: ' ' } becomes {
 * address: 'Pier 2' }.
 */
const given = (fields: Record<string, string>) =>
  Object.fromEntries(
    Object.entries(fields).flatMap(([name, text]) => (text.trim() ? [[name, text.trim()]] : [])),
  );

/**
 * An endpoint needs both an offer and an address. With 'imaging' and both addresses filled, just
 * the imaging one is returned; with 'both' and one address, one endpoint.
 */
function endpointsOf(form: ProviderForm): ProviderEndpoint[] {
  const { providerType, labUrl, labTransport, imagingUrl, imagingTransport } = form;
  const endpoint = (domain: 'lab' | 'imaging', transport: string, baseUrl: string): ProviderEndpoint[] =>
    [domain, 'both'].includes(providerType) && baseUrl.trim()
      ? [{ domain, transport, baseUrl: baseUrl.trim() }]
      : [];
  return [...endpoint('lab', labTransport, labUrl), ...endpoint('imaging', imagingTransport, imagingUrl)];
}

/** The provider as it is sent. A secret is sent only when it was typed: what is stored stays then. */
export function providerToSend(form: ProviderForm): ProviderDraft {
  const { connection, lab, providerType, status, authType, secret } = form;
  const { contactName, contactEmail, contactPhone, address, notes } = form;
  const told = {
    name: form.name.trim(),
    providerType,
    status,
    ...given({ contactName, contactEmail, contactPhone, address, notes }),
  };
  // Leaves before addresses and credentials are looked at, so nothing typed for an external system
  // goes along with a connected laboratory.
  if (connection === 'velto')
    return {
      ...told,
      veltoConnected: true,
      veltoFacilityId: lab?.id,
      endpoints: [],
      credentials: { authType: 'none' },
    };
  const { clientId, tokenUrl, username } = form;
  // 'none' has no entry, so nothing is wanted and the typed values are all filtered out.
  const wanted = CREDENTIALS[authType] ?? [];
  // The secret stays out of given, because trimming would change it: ' key with spaces ' has to
  // arrive with its blanks. For 'api_key' a left-over username is dropped here.
  const typed = Object.entries(given({ clientId, tokenUrl, username })).filter(([name]) =>
    (wanted as readonly string[]).includes(name),
  );
  return {
    ...told,
    veltoConnected: false,
    endpoints: endpointsOf(form),
    credentials: { authType, ...Object.fromEntries(typed), ...(authType !== 'none' && secret && { secret }) },
  };
}
