/*
 * Checks what providerToSend makes of a form, and that a stored provider survives the way through
 * formOf and back. The cases of the table lay their changes over one imaging provider.
 */
import { expect, test } from 'vitest';
import { formOf, NEW_PROVIDER, type ProviderForm, providerToSend } from './providerRules';

/**
 * Name and imaging address carry spaces to be trimmed, and the laboratory address is one that an
 * imaging provider must not send.
 */
const other: ProviderForm = {
  ...NEW_PROVIDER,
  connection: 'external',
  name: ' Port Imaging ',
  providerType: 'imaging',
  labUrl: 'https://old.example',
  imagingUrl: ' https://port.example/api ',
};

test.each<[what: string, form: Partial<ProviderForm>, sent: object]>([
  [
    'only the addresses of what they offer',
    {},
    {
      name: 'Port Imaging',
      veltoConnected: false,
      endpoints: [{ domain: 'imaging', transport: 'rest', baseUrl: 'https://port.example/api' }],
      credentials: { authType: 'none' },
    },
  ],
  [
    'only what their way of signing in needs',
    { authType: 'api_key', username: 'left over', secret: ' key with spaces ' },
    { credentials: { authType: 'api_key', secret: ' key with spaces ' } },
  ],
  [
    'no secret when none was typed, so that the stored one stays',
    { authType: 'basic', username: 'harbour' },
    { credentials: { authType: 'basic', username: 'harbour' } },
  ],
  [
    'neither addresses nor secrets for a laboratory of this platform',
    { connection: 'velto', lab: { id: 'lab-1' }, authType: 'basic', secret: 'left over' },
    { veltoConnected: true, veltoFacilityId: 'lab-1', endpoints: [], credentials: { authType: 'none' } },
  ],
])('sends %s', (_, form, sent) => {
  const { name, veltoConnected, veltoFacilityId, endpoints, credentials } = providerToSend({
    ...other,
    ...form,
  });
  const all = { name, veltoConnected, veltoFacilityId, endpoints, credentials };
  // Laying the expected part over the real answer lets a case name just the fields it is about. A
  // named field has to match as a whole: credentials with a left-over username would fail.
  expect(all).toEqual({ ...all, ...sent });
});

test('a stored provider comes back as it was, whatever the server leaves out', () => {
  const { name, status, endpoints } = providerToSend(
    formOf({
      id: 'p',
      name: 'Highlands',
      providerType: 'both',
      status: 'inactive',
      endpoints: [{ domain: 'lab', transport: 'hl7', baseUrl: 'https://highlands.example' }],
    }),
  );
  // Both domains are offered but one address is stored, so no empty imaging endpoint may appear.
  expect({ name, status, endpoints }).toEqual({
    name: 'Highlands',
    status: 'inactive',
    endpoints: [{ domain: 'lab', transport: 'hl7', baseUrl: 'https://highlands.example' }],
  });
});
