/*
 * Takes an order for laboratory and imaging investigations at an external provider; under Internal
 * it only points to the hospital's own order dialogs. The providers load first, the resolved
 * provider decides which catalogue is loaded, and ticked rows collect in one list from which both
 * the checks and the order are built. Submitting runs three hard checks, then asks about
 * unanswered questions and imaging doubts, and only after that builds and sends the order.
 * Provider and chosen items belong together: changing the provider empties the list, and ticking
 * an item pins the provider.
 */
import { Alert, Button, Checkbox, Select, Text, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import {
  type CatalogItem,
  externalDiagnosticsService,
} from '#areas/laboratory/services/externalDiagnosticsService';
import { ORDER_PRIORITIES } from '#areas/laboratory/vocabulary';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { formatMoney } from '#core/display/money';
import { asText, idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { patientName } from '#ui/people/patientFacts';
import type { OrderDialogProps } from '../../shared/orderTypes';
import {
  type ChosenItem,
  orderAsShown,
  questionsFor,
  toDiagnosticsOrder,
  unanswered,
} from './diagnosticsOrder';
import { knownOf, outsideImagingDoubts } from './imagingDoubts';
import { OrderTitle } from './OrderTitle';
import { useDoubts } from './useDoubts';
import './order-dialogs.css';

/**
 * `as const` keeps the values literal, so `setPlace` can take them as 'internal' or 'external' and
 * not as plain strings.
 */
const PLACES = [
  { value: 'internal', label: 'Internal' },
  { value: 'external', label: 'External' },
] as const;
/**
 * Fixes the order of the two groups. The list is drawn by walking these pairs, so an item with any
 * other `domain` would not appear at all.
 */
const DOMAINS = [
  ['lab', 'Laboratory'],
  ['imaging', 'Imaging'],
] as const;

/**
 * An unset flag reads the same as false.
 */
const connectionOf = (isConnected: boolean | undefined) => (isConnected ? 'Velto-connected' : 'Integrated');

interface ItemRowProps {
  item: CatalogItem;
  /**
   * Undefined while the item is not ticked. The same entry carries the typed answers, so there is
   * no separate ticked flag to keep in step.
   */
  chosen: ChosenItem | undefined;
  onToggle: () => void;
  onAnswer: (key: string, text: string) => void;
}

/**
 * Holds no state of its own: the tick and the answers come from the modal's list and go back
 * through the two callbacks. The question fields show only for a ticked item that requires them,
 * and unticking discards the answers with the entry.
 */
function ItemRow({ item, chosen, onToggle, onAnswer }: ItemRowProps) {
  // Both `filter(Boolean)` calls below drop missing parts, so no separator is left dangling:
  // system "S", code "12" and no price give "S 12", and a price alone stands without a dot before
  // it.
  const price = asText(item.price);
  return (
    <div>
      <Checkbox
        checked={chosen !== undefined}
        onChange={onToggle}
        label={
          <>
            {item.name} {item.aoeRequired && <Tag title="Questions required">AOE</Tag>}
          </>
        }
        description={[
          [item.standardSystem, item.standardCode].filter(Boolean).join(' '),
          price && formatMoney(price),
        ]
          .filter(Boolean)
          .join(' · ')}
      />
      {chosen && item.aoeRequired && (
        <div className="od-answers">
          {questionsFor(item).map(({ key, text }) => (
            <TextInput
              key={key}
              size="xs"
              aria-label={`${text} (${item.name})`}
              placeholder={text}
              value={chosen.answers.get(key) ?? ''}
              onChange={event => onAnswer(key, event.currentTarget.value)}
            />
          ))}
        </div>
      )}
    </div>
  );
}

/** Nobody is chosen any more once the chosen one has left the list. */
const placeholderOf = ({ data, loading }: { data?: readonly unknown[]; loading: boolean }): string => {
  // Looks at the list before the loading flag, so providers that are already there keep this text
  // during a reload. An empty list and an absent one count alike, and only `loading` tells which
  // of the other two texts fits.
  if (data?.length) return 'Select a provider';
  return loading ? 'Loading…' : 'No external providers available';
};

/** Tests and pictures by an outside provider, with the patient's consent. */
export function DiagnosticsOrderModal({ patient, visitLink, onSuccess, onClose }: OrderDialogProps) {
  // The place and the fields below live in the modal and not in the tab, so a look at Internal and
  // back keeps everything entered.
  const [place, setPlace] = useState<'internal' | 'external'>('external');
  // Holds an id and not the provider itself, so each render looks it up in the current list.
  // Undefined means that nothing has been picked or ticked yet.
  const [chosenProvider, setProvider] = useState<string>();
  const [priority, setPriority] = useState('routine');
  const [search, setSearch] = useState('');
  const [notes, setNotes] = useState('');
  const [consent, setConsent] = useState(false);
  const [chosen, setChosen] = useState<readonly ChosenItem[]>([]);

  const providers = useLoaded({ load: externalDiagnosticsService.getProviders });
  // The first of the list, until something of theirs is chosen: from then on nobody takes their place by itself.
  const provider = chosenProvider
    ? providers.data?.find(({ id }) => id === chosenProvider)
    : providers.data?.[0];
  // What one provider offers never stands under another's name.
  const catalogue = useLoaded({
    choice: [provider?.id],
    when: provider !== undefined,
    load: signal => externalDiagnosticsService.getCatalog(provider?.id ?? '', signal),
  });

  const { allergies } = usePatientAllergies(patient);
  const record = usePatientRecord(idOf(patient));
  const ask = useDoubts();
  // Throwing is how a check stops the order: nothing after it runs, so no request goes out. Cheap
  // checks come first, and the question to the user comes last before the order is built.
  const sending = useAction(
    async () => {
      // The provider can be undefined while the list loads, when it is empty, or when the chosen
      // one is no longer in it. The check also narrows the type for the uses of `provider` below.
      if (!provider) throw new Error('Select a provider');
      if (chosen.length === 0) throw new Error('Select at least one investigation');
      // Consent is checked here and does not disable the button, so that submitting without it
      // gives the reason.
      if (!consent)
        throw new Error('Please confirm the patient consents to sharing data with the external provider');
      // Each item can raise several doubts or none. Flattening puts them into one list: three
      // items with 0, 2 and 1 doubts give three entries.
      const doubts = chosen.flatMap(({ item }) =>
        outsideImagingDoubts(item, allergies, knownOf(patient, record.data)),
      );
      // Unanswered questions are asked about together with the doubts and are no hard stop like
      // the checks above. This must be awaited before the order is created; if it rejects, nothing
      // is sent.
      await ask([...unanswered(chosen), ...doubts], { title: 'Order it anyway?', confirmLabel: 'Order it' });
      const order = toDiagnosticsOrder(
        { providerId: provider.id, priority, notes, chosen },
        patient,
        visitLink,
      );
      return externalDiagnosticsService.createOrder(order, orderAsShown(provider.name, chosen));
    },
    {
      done: `Diagnostic order submitted for ${patientName(patient)}`,
      failed: 'Failed to submit order',
      // The caller hears of the success before the dialog is closed. `onSuccess` is optional,
      // `onClose` is not.
      onDone: () => {
        onSuccess?.();
        onClose();
      },
    },
  );

  const toggle = (item: CatalogItem) => {
    // Pins the provider that is shown right now, which until then may just be the first of the
    // list. With providers A and B and none picked, ticking an item pins A; if a reload then
    // returns B before A, the items still stand under A.
    setProvider(provider?.id);
    // Compares by id, because a reloaded catalogue may bring new objects for the same items. An
    // item ticked again starts with an empty map, without its former answers.
    setChosen(before =>
      before.some(each => each.item.id === item.id)
        ? before.filter(each => each.item.id !== item.id)
        : [...before, { item, answers: new Map() }],
    );
  };
  // Takes the item first, so a row receives a callback that needs only key and text. The map is
  // copied before the change, which leaves the previous state untouched; for an item that is not
  // chosen nothing changes.
  const answer = (item: CatalogItem) => (key: string, text: string) =>
    setChosen(before =>
      before.map(each =>
        each.item.id === item.id ? { ...each, answers: new Map(each.answers).set(key, text) } : each,
      ),
    );
  const typed = search.trim().toLowerCase();
  // The typed text is matched as one phrase and not word by word. For the name "Ferritin" with
  // local code "FER", "ferritin fer" is found and "fer ferritin" is not. Missing codes join as
  // blanks, and a blank search lets every item through.
  const fits = ({ name, localCode, standardCode }: CatalogItem) =>
    [name, localCode, standardCode].join(' ').toLowerCase().includes(typed);
  const isInternal = place === 'internal';

  return (
    <Dialog
      title={<OrderTitle title="Order Diagnostics" patient={patient} />}
      size={720}
      onClose={onClose}
      busy={sending.busy}
      unsaved={chosen.length > 0 || notes.trim() !== ''}
      onSubmit={() => {
        // Same condition as on the submit button, so an external order is not sent from the
        // Internal tab, where its fields are hidden.
        if (!isInternal) void sending.run();
      }}
      foot={leave => (
        <>
          <Text size="sm" mr="auto" role="status">
            {chosen.length} selected
          </Text>
          <Button variant="default" disabled={sending.busy} onClick={leave}>
            Cancel
          </Button>
          <Button type="submit" disabled={isInternal} loading={sending.busy}>
            Submit Order
          </Button>
        </>
      )}
    >
      <ActionError of={sending} />
      <ViewTabs label="Where" value={place} onChange={setPlace} options={PLACES} />
      {isInternal ? (
        <Alert mt="md">
          Internal diagnostics use the hospital's own lab &amp; imaging. Close this and choose{' '}
          <b>Laboratory tests</b> or <b>Imaging</b> under “Order” for internal orders.
        </Alert>
      ) : (
        <>
          {!providers.data && Boolean(providers.error) && (
            <LoadFailed error={providers.error} what="Failed to load providers" onRetry={providers.reload} />
          )}
          <div className="od-fields" style={{ marginTop: 12 }}>
            <Select
              label="Provider"
              allowDeselect={false}
              disabled={!providers.data?.length}
              placeholder={placeholderOf(providers)}
              data={(providers.data ?? []).map(({ id, name, providerType, veltoConnected }) => ({
                value: id,
                label: `${name} (${providerType}) — ${connectionOf(veltoConnected)}`,
              }))}
              value={provider?.id ?? null}
              onChange={id => {
                setProvider(id ?? undefined);
                // The chosen items come from the former provider's catalogue and must not go out
                // under the new provider's id, so they leave together with their answers.
                setChosen([]);
              }}
            />
            <Select
              label="Priority"
              allowDeselect={false}
              data={ORDER_PRIORITIES.map(({ value, label }) => ({ value, label }))}
              value={priority}
              onChange={value => setPriority(value ?? 'routine')}
            />
          </div>
          <SearchBox value={search} onChange={setSearch} placeholder="Search investigations…" />
          <div className="od-catalogue">
            <Loaded
              from={catalogue}
              waiting={providers.loading && <SkeletonRows />}
              failed="Failed to load catalog"
              empty="No orderable investigations for this provider yet. (Admin maps them in Provider Catalog.)"
            >
              {items =>
                DOMAINS.map(([domain, title]) => {
                  // The search narrows only what is shown, not what is chosen. A ticked item that
                  // no longer fits stays in the order, so the foot can say "3 selected" while one
                  // row is visible.
                  const shown = items.filter(item => item.domain === domain && fits(item));
                  // A group without a match is left out along with its heading.
                  if (shown.length === 0) return null;
                  return (
                    <fieldset key={domain} className="od-list" data-single>
                      <legend>
                        {title} ({shown.length})
                      </legend>
                      {shown.map(item => (
                        <ItemRow
                          key={item.id}
                          item={item}
                          chosen={chosen.find(each => each.item.id === item.id)}
                          onToggle={() => toggle(item)}
                          onAnswer={answer(item)}
                        />
                      ))}
                    </fieldset>
                  );
                })
              }
            </Loaded>
          </div>
          <Textarea
            label="Clinical notes (optional)"
            autosize
            minRows={2}
            my="md"
            value={notes}
            onChange={event => setNotes(event.currentTarget.value)}
          />
          <Checkbox
            checked={consent}
            onChange={event => setConsent(event.currentTarget.checked)}
            label="Patient consents to sharing their clinical data with the selected external provider for these investigations (required — recorded on the order)"
          />
        </>
      )}
    </Dialog>
  );
}
