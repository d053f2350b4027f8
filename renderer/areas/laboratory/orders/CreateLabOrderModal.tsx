/*
 * Lets the laboratory place an order for one patient: it loads the tests on offer, keeps the
 * choice in a draft and sends it as one request. The search narrows only what is listed, never
 * what is chosen. Saving first checks that there are tests, a patient identifier and a laboratory,
 * and on success tells the caller before it closes.
 */
import { Checkbox, Input, SegmentedControl, Text, TextInput } from '@mantine/core';
import { useMemo, useState } from 'react';
import { getLaboratoryId } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox } from '#ui/page/Toolbar';
import { PersonCell } from '#ui/people/PersonCell';
import { patientBirth, patientSex } from '#ui/people/patientIdentity';
import { labCatalogService } from '../services/labCatalogService';
import type { LabPatient } from '../services/labPatientsService';
import { labRequestsService } from '../services/labRequestsService';
import { readPages } from '../shared/requests/readPages';
import { ORDER_PRIORITIES } from '../vocabulary';
import { findTests, type OrderableTest, orderableTest, orderPatient } from './orderRules';
import './orders.css';

interface CreateLabOrderModalProps {
  patient: LabPatient;
  onOrderCreated?: () => void;
  onClose: () => void;
}

/**
 * Every opening starts from this same object, so its tests array must not be changed in place;
 * toggle builds a new array each time.
 */
const EMPTY = {
  tests: [] as OrderableTest[],
  priority: 'routine',
  clinicalIndication: 'Walk-in / self-requested',
};
const priorities = ORDER_PRIORITIES.map(({ value, short }) => ({ value, label: short }));

/**
 * Reads the laboratory's tests page by page through readPages. The signal goes along with each
 * page's request, so that a load nobody waits for any longer can be broken off.
 */
async function loadTests(signal: AbortSignal): Promise<OrderableTest[]> {
  const laboratoryId = getLaboratoryId();
  const { rows } = await readPages((page, limit) =>
    labCatalogService.getTests({ page, limit, laboratoryId }, { signal }),
  );
  // A test without an identifier could not be ordered, and one without a name could not be told
  // apart in the list, so both are left out before the sorting by name.
  return rows
    .map(orderableTest)
    .filter(({ id, name }) => id && name)
    .sort((a, b) => a.name.localeCompare(b.name));
}

/** An order that the laboratory itself places, for a patient who came without one. */
export function CreateLabOrderModal({ patient, onOrderCreated, onClose }: CreateLabOrderModalProps) {
  const [typed, setTyped] = useState('');
  const whose = orderPatient(patient);
  const tests = useLoaded({ load: loadTests });
  const draft = useDraft({
    first: EMPTY,
    // Each throw ends the save before anything is created. The laboratory is read again here, not
    // taken from the loading of the tests, so the order goes to the one in the session at the
    // moment of saving.
    save: async ({ tests: chosen, priority, clinicalIndication }) => {
      const laboratoryId = getLaboratoryId();
      if (chosen.length === 0) throw new Error('Select at least one test to order.');
      if (!whose.id) throw new Error('Missing patient identifier — cannot create the order.');
      if (!laboratoryId) throw new Error('Missing laboratory context — please re-login.');
      // Only identifiers are sent for the tests. An indication of nothing but spaces is trimmed to
      // empty and goes out as "Walk-in".
      return labRequestsService.create({
        patientId: whose.id,
        testIds: chosen.map(({ id }) => id),
        priority,
        clinicalIndication: clinicalIndication.trim() || 'Walk-in',
        laboratoryId,
      });
    },
    done: `Order created for ${whose.name}${whose.number && ` (${whose.number})`}.`,
    failed: 'Failed to create the lab order. Please try again.',
    // The caller hears of the order first, while this dialog is still open; closing comes second.
    onDone: () => {
      onOrderCreated?.();
      onClose();
    },
  });
  const chosen = draft.values.tests;
  // Compared by identifier, not by object, so a choice still holds after the tests were loaded
  // anew as other objects.
  const isChosen = ({ id }: OrderableTest) => chosen.some(test => test.id === id);
  // With A and B chosen, toggling A leaves B, and toggling C gives A, B, C: the order of choosing
  // is kept, and it is also the order of the names above the list.
  const toggle = (test: OrderableTest) =>
    draft.change({ tests: isChosen(test) ? chosen.filter(({ id }) => id !== test.id) : [...chosen, test] });
  // Filtered again only when the tests or the typed words change, not on each tick of a box. Until
  // the tests are there it works on an empty list.
  const shown = useMemo(() => findTests(tests.data ?? [], typed), [tests.data, typed]);

  // "No tests found." stands here twice for two cases: Loaded says it when the laboratory has no
  // tests at all, the fieldset when the search matches none of them.
  return (
    <FormDialog
      title="Create Lab Order"
      size={720}
      draft={draft}
      submit={chosen.length > 0 ? `Create Order (${chosen.length})` : 'Create Order'}
      cancel="Skip"
      onClose={onClose}
    >
      <PageCard>
        <PersonCell
          name={whose.name}
          detail={[
            patientBirth(patient),
            patientSex(patient),
            whose.number ? `ID ${whose.number}` : 'Walk-in patient',
            'lab is the orderer',
          ].join(' · ')}
        />
      </PageCard>
      <Input.Wrapper label="Priority" my="sm">
        <SegmentedControl fullWidth aria-label="Priority" data={priorities} {...draft.field('priority')} />
      </Input.Wrapper>
      <TextInput
        label="Clinical indication"
        placeholder="Reason for the test"
        mb="md"
        {...draft.field('clinicalIndication')}
      />
      <div className="lab-order-head">
        <Text fw={600} size="sm">
          Tests{chosen.length > 0 && ` · ${chosen.length} selected`}
        </Text>
        <SearchBox value={typed} onChange={setTyped} placeholder="Search tests…" width={260} />
      </div>
      {chosen.length > 0 && (
        <Text size="sm" mb="xs">
          {chosen.map(({ name }) => name).join(', ')}
        </Text>
      )}
      <Loaded from={tests} failed="The laboratory's tests could not be loaded." empty="No tests found.">
        {() => (
          <fieldset className="lab-order-tests" aria-label="Tests">
            {shown.length === 0 && <Text size="sm">No tests found.</Text>}
            {shown.map(test => (
              <Checkbox
                key={test.id}
                label={test.name}
                description={test.code}
                data-chosen={isChosen(test) || undefined}
                checked={isChosen(test)}
                onChange={() => toggle(test)}
              />
            ))}
          </fieldset>
        )}
      </Loaded>
    </FormDialog>
  );
}
