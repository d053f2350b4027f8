import { Button, Group, Text, TextInput } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { useState } from 'react';
import { readableUnits } from '#core/display/measures';
import { asText, type Page } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { IdentityLine } from '#ui/people/IdentityLine';
import { patientName } from '#ui/people/patientFacts';
import { SteadyList } from '#ui/table/SteadyList';
import {
  diagnosticsExchangeService,
  type ReconciliationEntry,
  type UnmatchedResult,
} from '../../services/diagnosticsExchangeService';
import { externalOrderTrackingService } from '../../services/externalOrderTrackingService';
import { isNormal, valueText } from '../../shared/external/externalOrderRules';
import { orderedFor } from '../tracking/manualResultRules';
import { CutNote } from './CutNote';
import { knownOr, RECONCILIATION_REASONS, RECONCILIATION_STATUSES } from './exchangeWords';
import '../external.css';

const resultText = ({ name, localCode, standardCode, value, unit, flag }: UnmatchedResult) => {
  const measured = readableUnits([value, unit].map(asText).filter(Boolean).join(' '));
  return [name || localCode || standardCode, measured, isNormal(flag) ? '' : flag].filter(Boolean).join(' ');
};

/** Results that were held back. Each is given to its order, or never attached to anybody. */
export function ReconciliationList({ entries }: { entries: LoadedState<Page<ReconciliationEntry>> }) {
  const [linked, setLinked] = useState<ReconciliationEntry>();
  const prompt = usePrompt();
  const reject = useAction(
    async ({ id, placerOrderNumber }: ReconciliationEntry) => {
      const isSure = await prompt.confirm({
        title: `Reject the results for ${placerOrderNumber ?? 'this order'}?`,
        message: 'They are never attached to a patient. The provider would have to send them again.',
        confirmLabel: 'Reject results',
        cancelLabel: 'Keep results',
        danger: true,
      });
      if (!isSure) return '';
      await diagnosticsExchangeService.rejectReconciliation(id, 'Rejected from Integration Monitor');
      return 'Result rejected — never attached';
    },
    { done: text => text, failed: 'Failed to reject', reload: entries },
  );
  return (
    <>
      <ActionError of={reject} m="md" />
      <Loaded
        from={entries}
        failed="Failed to load integration data"
        isEmpty={({ rows }) => rows.length === 0}
        empty="Reconciliation queue is empty — every inbound result matched its patient and order. 🎉"
      >
        {page => (
          <div style={{ padding: 16 }}>
            <CutNote of={page} />
            <SteadyList as="div" className="ed-stack">
              {page.rows.map(entry => (
                <section key={entry.id} className="ed-card" aria-label={entry.placerOrderNumber}>
                  <Group gap="sm">
                    <RECONCILIATION_STATUSES.Badge
                      of={knownOr(RECONCILIATION_STATUSES, entry.status, 'pending')}
                    />
                    <b>{RECONCILIATION_REASONS.label(entry.reason)}</b>
                    <Text size="xs" c="dimmed">
                      {formatDateTime(entry.createdAt)}
                    </Text>
                  </Group>
                  <Text size="sm">
                    {[
                      `Order #: ${entry.placerOrderNumber ?? '—'}`,
                      entry.fillerOrderNumber && `Provider accession: ${entry.fillerOrderNumber}`,
                      entry.claimedPatientId && `Claimed patient: ${entry.claimedPatientId}`,
                    ]
                      .filter(Boolean)
                      .join(' · ')}
                  </Text>
                  <Text size="sm">{(entry.payload?.results ?? []).map(resultText).join(' · ')}</Text>
                  {entry.resolutionNotes && (
                    <Text size="sm" c="dimmed">
                      {entry.resolutionNotes}
                    </Text>
                  )}
                  {knownOr(RECONCILIATION_STATUSES, entry.status, 'pending') === 'pending' && (
                    <Group gap="xs">
                      <Button size="xs" onClick={() => setLinked(entry)}>
                        Link to Order…
                      </Button>
                      <Button
                        size="xs"
                        variant="default"
                        c="red.7"
                        loading={reject.running?.[0] === entry}
                        disabled={reject.busy}
                        onClick={() => void reject.run(entry)}
                      >
                        Reject
                      </Button>
                    </Group>
                  )}
                </section>
              ))}
            </SteadyList>
          </div>
        )}
      </Loaded>
      {linked && (
        <ReconciliationLinkModal entry={linked} reload={entries} onClose={() => setLinked(undefined)} />
      )}
    </>
  );
}

/** The order of that number, once it is known whose it is; `null` where there is none. */
function useOrderOf(number: string) {
  const [asked] = useDebouncedValue(number, 300);
  const found = useLoaded({
    choice: [asked],
    when: asked !== '',
    load: async signal => {
      const query = { page: 1, limit: 20, search: asked };
      const { rows } = await externalOrderTrackingService.getOrderTracking(query, signal);
      return rows.filter(({ placerOrderNumber }) => placerOrderNumber === asked);
    },
  });
  const order = asked !== number || !found.data ? undefined : (found.data[0] ?? null);
  return { order, found };
}

/** A wrong number gives somebody another one's results, and numbers look alike: people read names. */
function WhoseOrder({ order, found }: ReturnType<typeof useOrderOf>) {
  if (found.error && !found.data)
    return (
      <LoadFailed
        error={found.error}
        what="Whose order this is could not be looked up."
        onRetry={found.reload}
        busy={found.refreshing}
      />
    );
  if (order === undefined) return null;
  if (!order)
    return (
      <Text size="sm" mt="xs" c="red.7" role="status">
        There is no order with this number here.
      </Text>
    );
  const patient = orderedFor(order);
  return (
    <Text size="sm" mt="xs" role="status">
      This order is for <b>{patientName(patient)}</b> · <IdentityLine of={patient} /> · {order.providerName}
    </Text>
  );
}

/** What the order has already, which the results that came do not replace. */
function WhatIsThere({ orderId, results }: { orderId: string; results: readonly UnmatchedResult[] }) {
  const order = useLoaded({
    choice: [orderId],
    load: signal => externalOrderTrackingService.getOrder(orderId, signal),
  });
  const kept = (order.data?.items ?? []).flatMap(item => {
    const came = results.find(each =>
      item.localCode && each.localCode ? each.localCode === item.localCode : each.name === item.name,
    );
    const there = item.result && valueText(item);
    return came && there
      ? `${item.name}: ${there} is there, ${readableUnits([came.value, came.unit].map(asText).join(' ').trim())} came and will not replace it.`
      : [];
  });
  if (order.error && !order.data)
    return (
      <Text size="sm" mt="xs" c="orange.8" role="alert">
        What this order has already could not be looked up. Results that are there stay.
      </Text>
    );
  return kept.map(text => (
    <Text key={text} size="sm" mt="xs" fw={600} c="red.7" role="alert">
      {text}
    </Text>
  ));
}

interface LinkModalProps {
  entry: ReconciliationEntry;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

function ReconciliationLinkModal({ entry, reload, onClose }: LinkModalProps) {
  const draft = useDraft<{ placerOrderNumber: string }, number>({
    first: { placerOrderNumber: entry.placerOrderNumber ?? '' },
    check: ({ placerOrderNumber }) => {
      if (!placerOrderNumber.trim()) return { placerOrderNumber: 'Enter the order number.' };
      if (looked.order === null) return { placerOrderNumber: 'Enter the number of an order that is here.' };
      // Pressed faster than the name appears, a slip would reach somebody else's record.
      return looked.order ? {} : { placerOrderNumber: 'Wait until it says below whose order this is.' };
    },
    save: ({ placerOrderNumber }) =>
      diagnosticsExchangeService.resolveReconciliation(entry.id, placerOrderNumber.trim()),
    done: applied => `Linked — ${applied} result(s) attached`,
    failed: 'Failed to resolve',
    reload,
    onDone: onClose,
  });
  const looked = useOrderOf(draft.values.placerOrderNumber.trim());
  return (
    <FormDialog
      title="Link Result to Order"
      sub={(entry.payload?.results ?? []).map(resultText).join(' · ')}
      draft={draft}
      submit="Link & Apply"
      onClose={onClose}
    >
      <Text size="sm" mb="md">
        Enter the correct <b>placer order number</b> (from the patient's External tab or the Outbound Messages
        list). The quarantined results will be verified against that order and attached — this is audited.
      </Text>
      {entry.claimedPatientId && (
        <Text size="sm" mb="md">
          The provider names the patient <b>{entry.claimedPatientId}</b>.
        </Text>
      )}
      <TextInput label="Order number" placeholder="PLC-…" {...draft.field('placerOrderNumber')} />
      <WhoseOrder {...looked} />
      {looked.order && <WhatIsThere orderId={looked.order.id} results={entry.payload?.results ?? []} />}
    </FormDialog>
  );
}
