/*
 * Lets a clinician pick tests of the facility's own laboratory and order them, warning about those
 * ordered before. The tests and the earlier orders load side by side, and the earlier ones appear
 * both in the rows and in the question before a repeat. Chosen tests live in the draft and not in
 * the visible list, so searching does not lose them. Saving checks the choice, fetches the earlier
 * orders again, asks about repeats and then sends the codes.
 */
import { Checkbox, Select, Text, Textarea } from '@mantine/core';
import { useMemo, useState } from 'react';
import { ORDER_PRIORITIES } from '#areas/laboratory/vocabulary';
import { loadLabOrders } from '#areas/patients/shared/orders/labOrders';
import { idOf } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useAllMixed } from '#ui/data/useAllThere';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { EmptyState } from '#ui/feedback/EmptyState';
import { SearchBox } from '#ui/page/Toolbar';
import { patientName } from '#ui/people/patientFacts';
import { orderLabTests } from '../../services/labOrdering';
import type { OrderDialogProps } from '../../shared/orderTypes';
import { type LabTest, loadTests } from './labTests';
import { MissingEarlier } from './MissingEarlier';
import { OrderTitle } from './OrderTitle';
import { orderedBefore } from './orderedBefore';
import { useDoubts } from './useDoubts';
import './order-dialogs.css';

const EMPTY = { tests: [] as LabTest[], priority: 'routine', clinicalIndication: '' };
/** Tests of the facility's own laboratory. */
export function LabOrderModal({ patient, visitLink, onSuccess, onClose }: OrderDialogProps) {
  const [search, setSearch] = useState('');
  const tests = useLoaded({ load: loadTests });
  const patientId = idOf(patient);
  // Shared by the load on opening, which passes a signal, and the fresh check during saving, which
  // has none. The result is looked up by test code.
  const loadEarlier = async (signal?: AbortSignal) =>
    orderedBefore((await loadLabOrders(patientId, signal)).orders);
  const earlier = useLoaded({ choice: [patientId], when: patientId !== '', load: loadEarlier });
  // What was ordered before takes a line of its own: coming late, it would bring another test under the pointer.
  const isWhole = useAllMixed(tests, earlier);
  const ask = useDoubts();
  const draft = useDraft({
    first: EMPTY,
    save: async ({ tests: chosen, priority, clinicalIndication }) => {
      if (chosen.length === 0) throw new Error('Please select at least one test.');
      if (!patientId) throw new Error('Patient ID is required to place a lab order.');
      // Tests that share a code are ordered once, and blank codes drop out: CRP, CRP and a blank
      // give just CRP.
      const testCodes = [...new Set(chosen.map(({ code }) => code).filter(Boolean))];
      // Differs from the first check: tests are chosen here, but not one of them has a code to
      // send.
      if (testCodes.length === 0) throw new Error('Selected tests have no codes. Please contact support.');
      // A colleague may have ordered the same while this was filled in.
      const before = await loadEarlier().catch(() => earlier.data);
      // Without any earlier orders, because neither load brought them, `before` is undefined and
      // no test counts as a repeat.
      const again = chosen.filter(({ code }) => before?.has(code));
      // Names only the repeats: with CRP and TSH chosen and CRP ordered before, the question is
      // about CRP alone, yet both are ordered afterwards.
      await ask(
        again.map(({ name, code }) => `${name}: ${before?.get(code)}.`),
        {
          title: `Order ${again.map(({ name }) => name).join(', ')} a second time?`,
          confirmLabel: 'Order again',
        },
      );
      // A blank indication is replaced by a general sentence. The visit link is spread last, so
      // its fields would win over any of the same name, and without a link nothing is added.
      return orderLabTests(patientId, {
        testCodes,
        priority,
        clinicalIndication: clinicalIndication.trim() || 'Clinical evaluation required',
        ...visitLink,
      });
    },
    done: `Laboratory tests ordered for ${patientName(patient)}`,
    failed: 'Failed to submit lab order.',
    onDone: () => {
      onSuccess?.();
      onClose();
    },
  });
  useKeptDraft(`laboratory order ${patientId}`, draft);
  const { tests: chosen } = draft.values;
  // Compares ids and not objects, since the draft can outlive the loaded list, and not codes,
  // since those may be blank or shared.
  const isChosen = ({ id }: LabTest) => chosen.some(each => each.id === id);
  // Every typed word must occur somewhere in name, code or department, in any order. `filter`
  // makes a new array, so sorting it leaves the loaded list as it is.
  const shown = useMemo(() => {
    const words = search.toLowerCase().split(/\s+/).filter(Boolean);
    const found = (tests.data ?? []).filter(({ name, code, department }) =>
      words.every(word => `${name} ${code} ${department}`.toLowerCase().includes(word)),
    );
    // "K" stands in most names, and means potassium.
    const isCode = ({ code }: LabTest) => Number(words.includes(code.toLowerCase()));
    // Tests whose code equals a typed word come first. For "k", the test with code K scores 1 and
    // one that merely contains the letter scores 0; equal scores keep their loaded order.
    return found.sort((a, b) => isCode(b) - isCode(a));
  }, [tests.data, search]);

  // The status line below the list names all chosen tests, including those the search currently
  // hides.
  return (
    <FormDialog
      title={<OrderTitle title="Order Lab" patient={patient} />}
      size={680}
      draft={draft}
      submit={chosen.length > 1 ? `Order ${chosen.length} tests` : 'Order test'}
      onClose={onClose}
    >
      <MissingEarlier from={earlier} />
      <SearchBox value={search} onChange={setSearch} placeholder="Test name or code" />
      <div className="od-catalogue">
        <Loaded from={tests} failed="The laboratory's tests could not be loaded." named={isWhole}>
          {() => (
            <fieldset className="od-list" aria-label="Tests">
              {shown.map(test => (
                <Checkbox
                  key={test.id}
                  label={test.name}
                  description={[test.code, test.department, earlier.data?.get(test.code)]
                    .filter(Boolean)
                    .join(' · ')}
                  checked={isChosen(test)}
                  onChange={() =>
                    draft.change({
                      tests: isChosen(test) ? chosen.filter(({ id }) => id !== test.id) : [...chosen, test],
                    })
                  }
                />
              ))}
              {shown.length === 0 && <EmptyState title="No test matches" size="small" />}
            </fieldset>
          )}
        </Loaded>
      </div>
      <Text size="sm" role="status" mb="md">
        {chosen.length === 0 ? 'No test chosen yet' : chosen.map(({ name }) => name).join(', ')}
      </Text>
      <div className="od-fields">
        <Select
          label="Priority"
          allowDeselect={false}
          data={ORDER_PRIORITIES.map(({ value, label }) => ({ value, label }))}
          {...draft.field('priority')}
        />
        <Textarea label="Clinical indication" autosize minRows={1} {...draft.field('clinicalIndication')} />
      </div>
    </FormDialog>
  );
}
