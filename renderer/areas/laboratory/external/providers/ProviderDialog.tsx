/*
 * Registers a new provider or edits a stored one, with all values held in one draft. The draft
 * starts from formOf or NEW_PROVIDER, is checked by checkProvider and leaves through
 * providerToSend; whether a provider was passed in decides between update and create. Connection,
 * offer and way of signing in decide which fields are drawn. An address that gets hidden stays in
 * the draft, and providerToSend leaves it out. Stored credentials never fill the form: their flags
 * only become hints in the empty fields.
 */
import { Box, Select, Textarea, TextInput } from '@mantine/core';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import type { RecordPart } from '#ui/dialogs/meanwhileRules';
import { useDraft } from '#ui/dialogs/useDraft';
import { PasswordInput } from '#ui/inputs/PasswordInput';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import {
  diagnosticsProvidersService,
  type ProviderRecord,
  type StoredCredentials,
  type VeltoLab,
} from '../../services/diagnosticsProvidersService';
import {
  CREDENTIALS,
  checkProvider,
  formOf,
  NEW_PROVIDER,
  PROVIDER_AUTH_TYPES,
  PROVIDER_STATES,
  PROVIDER_TYPES,
  type ProviderForm,
  providerToSend,
  TRANSPORTS,
} from './providerRules';
import '../external.css';

const CONNECTIONS = [
  { value: 'velto', label: 'Velto laboratory' },
  { value: 'external', label: 'External provider' },
] as const;
/**
 * For each credential its label and the flag in the stored credentials that tells whether the
 * server holds a value. The keys must match the names in CREDENTIALS, since the fields are looked
 * up here by them.
 */
const WORDS = {
  clientId: ['Client identifier', 'hasClientId'],
  tokenUrl: ['Token address', 'hasTokenUrl'],
  username: ['User name', 'hasUsername'],
  secret: ['Secret', 'hasSecret'],
} as const;
/**
 * The secret is called differently for each way of signing in; 'mtls' has no entry here and takes
 * the plain label 'Secret' from WORDS.
 */
const SECRETS: Record<string, string> = { api_key: 'API key', oauth2: 'Client secret', basic: 'Password' };

/**
 * A code without an entry is shown as it is, so the text never loses it.
 */
const transport = (code: string) => TRANSPORTS.find(({ value }) => value === code)?.label ?? code;
/** How it reads what a colleague has changed meanwhile. */
const PARTS: readonly RecordPart<ProviderForm>[] = [
  {
    label: 'How they work',
    fields: ['connection', 'lab'],
    // An external provider has no laboratory, so filter drops that half and no lone separator is
    // left: 'External provider', but 'Velto laboratory · Harbour' for a connected one.
    text: ({ connection, lab }) =>
      [CONNECTIONS.find(({ value }) => value === connection)?.label, lab?.name].filter(Boolean).join(' · '),
  },
  { label: 'Offers', fields: ['providerType'], text: form => PROVIDER_TYPES.label(form.providerType) },
  { label: 'Status', fields: ['status'], text: form => PROVIDER_STATES.label(form.status) },
  {
    label: 'Laboratory address',
    fields: ['labUrl', 'labTransport'],
    text: form => form.labUrl && `${form.labUrl} (${transport(form.labTransport)})`,
  },
  {
    label: 'Imaging address',
    fields: ['imagingUrl', 'imagingTransport'],
    text: form => form.imagingUrl && `${form.imagingUrl} (${transport(form.imagingTransport)})`,
  },
  {
    label: 'They ask us to sign in with',
    fields: ['authType', 'clientId', 'tokenUrl', 'username', 'secret'],
    // Watches all five fields but names just the way of signing in, so no typed secret gets into
    // this text.
    text: form => PROVIDER_AUTH_TYPES.label(form.authType),
  },
];

interface ProviderDialogProps {
  /** None for a new one. */
  provider?: ProviderRecord;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/** Who an outside laboratory or imaging centre is, and how the server reaches it. */
export function ProviderDialog({ provider, reload, onClose }: ProviderDialogProps) {
  // The first entry is the one formOf reads too, so flags and authType belong together. A new
  // provider gets an empty object, in which no flag is set.
  const stored: StoredCredentials = provider?.credentials?.[0] ?? {};
  const draft = useDraft<ProviderForm, unknown>({
    first: provider ? formOf(provider) : NEW_PROVIDER,
    check: checkProvider,
    meanwhile: provider && {
      // Reads the whole list and picks the provider by id. Where it is no longer listed, the
      // record the dialog was opened with stands in, so there is still a form to compare.
      read: async () => {
        const now = await diagnosticsProvidersService.listProviders();
        return formOf(now.find(({ id }) => id === provider.id) ?? provider);
      },
      parts: PARTS,
    },
    // Both ways send the same shape; updating merely adds the id.
    save: form =>
      provider
        ? diagnosticsProvidersService.updateProvider(provider.id, providerToSend(form))
        : diagnosticsProvidersService.createProvider(providerToSend(form)),
    done: provider ? 'Provider updated' : 'Provider registered',
    failed: 'Failed to save provider',
    reload,
    onDone: onClose,
  });
  // change takes several values at once. Choosing a laboratory also fills the name, but only if
  // that is still empty; another way of signing in clears all four credentials, so nothing typed
  // for the old one is carried into the new one.
  const { values, field, change } = draft;
  // Stays undefined for new and external providers, and then there is no laboratory to ask for.
  // The fresh name is used in the search field only while the chosen laboratory still has the same
  // id.
  const labId = provider?.veltoConnected ? provider.veltoFacilityId : undefined;
  // It may have another name by now; where nobody answers, the stored one does.
  const { data: lab } = useLoaded({
    when: Boolean(labId),
    load: signal => diagnosticsProvidersService.getVeltoLab(labId ?? '', signal),
  });
  const { connection, providerType, authType } = values;
  // Draws address and interface for one domain if the provider offers it: with 'both' the two
  // calls below each draw a pair, with 'imaging' just the second does. The field names are put
  // together from the domain, 'lab' giving 'labUrl' and 'labTransport', so ProviderForm has to
  // keep that pattern.
  const address = (domain: 'lab' | 'imaging', label: string) =>
    [domain, 'both'].includes(providerType) && (
      <>
        <TextInput label={`${label} address`} placeholder="https://…" {...field(`${domain}Url`)} />
        <Select
          label={`${label} interface`}
          data={TRANSPORTS}
          allowDeselect={false}
          {...field(`${domain}Transport`)}
        />
      </>
    );
  return (
    <FormDialog
      title={provider ? 'Edit provider' : 'Register provider'}
      sub={provider?.name}
      size={720}
      draft={draft}
      submit={provider ? 'Save provider' : 'Register provider'}
      onClose={onClose}
    >
      <SegmentChoice
        label="How they work"
        options={CONNECTIONS}
        value={connection || null}
        onChange={chosen => change({ connection: chosen ?? '' })}
      />
      {connection === 'velto' && (
        <Box mt={14}>
          <RecordSearch<VeltoLab>
            label="Velto laboratory"
            required
            placeholder="Search by name"
            what="laboratories"
            search={diagnosticsProvidersService.searchVeltoLabs}
            itemKey={({ id }) => id}
            itemName={({ id, name }) => (id === lab?.id && lab.name) || name || id}
            {...field('lab')}
            onChange={chosen => change({ lab: chosen, name: values.name || (chosen?.name ?? '') })}
          />
        </Box>
      )}
      <div className="ed-fields">
        <TextInput label="Name" withAsterisk {...field('name')} />
        <Select
          label="Offers"
          data={PROVIDER_TYPES.options}
          allowDeselect={false}
          {...field('providerType')}
        />
        <TextInput label="Contact" {...field('contactName')} />
        <TextInput label="Contact phone" type="tel" {...field('contactPhone')} />
        <TextInput label="Contact email" type="email" {...field('contactEmail')} />
        <Select label="Status" data={PROVIDER_STATES.options} allowDeselect={false} {...field('status')} />
        {connection !== 'velto' && (
          <>
            {address('lab', 'Laboratory')}
            {address('imaging', 'Imaging')}
            <Select
              label="They ask us to sign in with"
              data={PROVIDER_AUTH_TYPES.options}
              allowDeselect={false}
              value={authType}
              onChange={value =>
                change({ authType: value ?? 'none', clientId: '', tokenUrl: '', username: '', secret: '' })
              }
            />
            {(CREDENTIALS[authType] ?? []).map(name => {
              const [label, flag] = WORDS[name];
              // The flags tell about the stored way of signing in alone. With 'basic' stored and
              // 'oauth2' chosen, a stored secret is the old password, so the hint to leave the
              // field empty must not appear.
              const isKept = stored.authType === authType && stored[flag];
              const kept = isKept ? 'Stored. Leave it empty to keep it.' : undefined;
              return name === 'secret' ? (
                <PasswordInput
                  key={name}
                  label={SECRETS[authType] ?? label}
                  placeholder={kept}
                  what="secret"
                  autoComplete="new-password"
                  {...field(name)}
                />
              ) : (
                <TextInput key={name} label={label} placeholder={kept} {...field(name)} />
              );
            })}
          </>
        )}
      </div>
      <Textarea label="Address" autosize minRows={1} mb="md" {...field('address')} />
      <Textarea label="Notes" autosize minRows={2} {...field('notes')} />
    </FormDialog>
  );
}
