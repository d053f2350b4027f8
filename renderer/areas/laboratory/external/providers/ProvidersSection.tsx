/*
 * Lists the outside providers and lets those who may update them register, edit, switch and
 * delete. One state, edited, steers the dialog: undefined keeps it closed, 'new' opens it empty,
 * and a record opens it filled. The loaded list is handed to both actions and to the dialog as the
 * thing to reload, so the table can follow what they change. Without the right to update, rows
 * can't be opened and have no actions.
 */
import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { usePermissions } from '#core/access/accessHooks';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { badgeColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { diagnosticsProvidersService, type ProviderRecord } from '../../services/diagnosticsProvidersService';
import { ProviderDialog } from './ProviderDialog';
import { PROVIDER_STATES, PROVIDER_TYPES } from './providerRules';

/**
 * Joins what is there and skips the rest: a name and an email give 'name · email', nothing at all
 * gives a dash.
 */
const contactOf = ({ contactName, contactPhone, contactEmail }: ProviderRecord) =>
  [contactName, contactPhone, contactEmail].filter(Boolean).join(' · ') || '—';

/**
 * A provider without a status is shown as active; the switch below assumes the same, and the two
 * have to agree.
 */
const columns: Column<ProviderRecord>[] = [
  { id: 'name', title: 'Provider', value: provider => provider.name, whole: true },
  badgeColumn('type', 'Offers', provider => provider.providerType, PROVIDER_TYPES),
  {
    id: 'connection',
    title: 'Connection',
    value: provider => (provider.veltoConnected ? 'Velto-connected' : 'Integrated'),
  },
  { id: 'contact', title: 'Contact', value: contactOf },
  badgeColumn('status', 'Status', provider => provider.status ?? 'active', PROVIDER_STATES),
];

/** The outside laboratories and imaging centres that clinicians can order from. */
export function ProvidersSection() {
  // Holds the row as it was when it was opened. Setting it back to undefined unmounts the dialog,
  // and its draft goes with it.
  const [edited, setEdited] = useState<ProviderRecord | 'new'>();
  const prompt = usePrompt();
  const providers = useLoaded({
    load: signal => diagnosticsProvidersService.listProviders({}, signal),
    changes: ['providers'],
  });
  // The returned sentence becomes the message, since done passes the text through.
  const turn = useAction(
    async ({ id, name, status = 'active' }: ProviderRecord) => {
      // A missing status was set to 'active' above, so the first switch of such a provider sends
      // 'inactive'.
      const next = status === 'active' ? 'inactive' : 'active';
      await diagnosticsProvidersService.setProviderStatus(id, next);
      return next === 'active' ? `${name} takes orders again` : `${name} takes no more orders`;
    },
    { done: text => text, reload: providers },
  );
  const remove = useAction(
    async ({ id, name }: ProviderRecord) => {
      // Asked inside the action, so the question comes before anything is sent and the delete
      // waits for its answer.
      const isSure = await prompt.confirm({
        title: `Delete ${name}?`,
        message: 'Its catalogue goes with it. Orders and results that came from it stay.',
        confirmLabel: 'Delete provider',
        cancelLabel: 'Keep provider',
        danger: true,
      });
      // Whoever keeps the provider leaves here, with an empty text instead of a sentence about a
      // deletion.
      if (!isSure) return '';
      await diagnosticsProvidersService.deleteProvider(id);
      return `${name} deleted`;
    },
    { done: text => text, reload: providers },
  );
  const register = () => setEdited('new');
  // This one right opens all of it: the register button, opening a row, switching and deleting.
  const mayChange = usePermissions().has('diagnostic_provider', 'update');
  return (
    <>
      <ActionError of={turn} />
      <ActionError of={remove} />
      <PageCard
        title="Providers"
        count={providers.data?.length}
        flush
        tools={
          mayChange && (
            <Button leftSection={<IconPlus size={16} />} onClick={register}>
              Register provider
            </Button>
          )
        }
      >
        <Loaded
          from={providers}
          failed="The providers could not be loaded."
          empty={
            <EmptyState
              title="No providers yet"
              description="Register the outside laboratories and imaging centres that you order from."
              size="small"
            />
          }
        >
          {rows => (
            <DataTable
              name="diagnostics providers"
              label="Providers"
              rows={rows}
              columns={columns}
              onOpen={mayChange ? setEdited : undefined}
              openLabel="Edit"
              actions={
                mayChange
                  ? provider => [
                      {
                        label: provider.status === 'inactive' ? 'Switch on' : 'Switch off',
                        // One action serves all rows, so while a provider is being switched the
                        // entry is disabled in the other rows too. A failure belongs to the
                        // ActionError above the card, which is why the promise is not awaited.
                        onClick: () => void turn.run(provider),
                        disabled: turn.busy,
                      },
                      {
                        label: 'Delete',
                        danger: true,
                        disabled: remove.busy,
                        onClick: () => void remove.run(provider),
                      },
                    ]
                  : undefined
              }
            />
          )}
        </Loaded>
      </PageCard>
      {edited && (
        <ProviderDialog
          provider={edited === 'new' ? undefined : edited}
          reload={providers}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  );
}
