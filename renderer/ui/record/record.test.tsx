/*
 * Renders the record components in a real browser and works them as a person would, by label and
 * role. Each test keeps its data in local variables that stand for the server: saving writes to
 * them and loading reads them back, so what appears after a save has gone through a reload. The
 * last test is about scrolling alone and saves nothing.
 */
import { Button, TextInput } from '@mantine/core';
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { emitDataChanged } from '#core/events/dataChanged';
import { useLoaded } from '../data/useLoaded';
import { useDraft } from '../dialogs/useDraft';
import { PageCard } from '../page/PageCard';
import '../page/side-panel.css';
import { VeltoProvider } from '../theme/VeltoProvider';
import { EntryLog } from './EntryLog';
import { InlineForm } from './InlineForm';
import { RecordSection } from './RecordSection';

const button = (name: string) => page.getByRole('button', { name });

test('what somebody writes stays while others change the record', async () => {
  let stored: { note: string } | null = null;
  // A mock, so that the test can count the loads and know when a reload has begun.
  const load = vi.fn(async () => stored);
  function Form({ of, onClose }: { of: { note: string } | null; onClose: () => void }) {
    const draft = useDraft({
      first: of ?? { note: '' },
      save: async entered => {
        stored = entered;
      },
      onDone: onClose,
    });
    return (
      <InlineForm draft={draft} submit="Save" onClose={onClose}>
        <TextInput label="Airway" {...draft.field('note')} />
      </InlineForm>
    );
  }
  function Assessment() {
    const from = useLoaded({ load, changes: ['assessments'] });
    return (
      <RecordSection
        title="Assessment"
        from={from}
        empty="No assessment yet."
        add="Record assessment"
        form={(record, close) => (
          <Form
            of={record}
            onClose={() => {
              // Closing puts the section back to showing its record; the reload then fetches what
              // save has just put into stored.
              close();
              void from.reload();
            }}
          />
        )}
      >
        {record => <p>Airway: {record.note}</p>}
      </RecordSection>
    );
  }
  await render(
    <VeltoProvider>
      <Assessment />
    </VeltoProvider>,
  );
  await button('Record assessment').click();
  await page.getByLabelText('Airway').fill('Difficult');
  // Somebody else's change: the event names the same kind that useLoaded listens to, so load runs
  // again while the form is open.
  stored = { note: 'Easy' };
  emitDataChanged('assessments');
  // Without this wait the next check could pass before any reload had started, and would prove
  // nothing.
  await expect.poll(() => load.mock.calls.length).toBeGreaterThan(1);
  await expect.element(page.getByLabelText('Airway')).toHaveValue('Difficult');
  await button('Save').click();
  await expect.element(page.getByText('Airway: Difficult')).toBeVisible();
});

test('an entry made in error stays readable, with the reason', async () => {
  const notes = [{ id: 'n1', text: 'Left knee opened', error: undefined as string | undefined }];
  function Notes() {
    // Hands out copies, so that a change to notes shows only after a reload and not through
    // objects the log already holds.
    const from = useLoaded({ load: async () => notes.map(note => ({ ...note })) });
    return (
      <EntryLog
        title="Notes"
        from={from}
        empty="No notes yet."
        head={note => ({ title: 'Note 1', voided: note.error })}
        onVoid={async (_note, reason) => {
          notes[0]!.error = reason;
        }}
      >
        {note => note.text}
      </EntryLog>
    );
  }
  await render(
    <VeltoProvider>
      <Notes />
    </VeltoProvider>,
  );
  // The button's accessible name comes from its aria-label, which holds the title that head
  // returns.
  await button('Mark Note 1 as entered in error').click();
  await button('Mark as error').click();
  // Confirming without a reason must leave the dialog open, as the next step fills it in.
  await expect.element(page.getByText('Please give a reason.')).toBeVisible();
  await page.getByRole('textbox', { name: 'Reason' }).fill('It was the right knee');
  await button('Mark as error').click();
  await expect.element(page.getByText('It was the right knee')).toBeVisible();
  await expect.element(page.getByText('Left knee opened')).toBeVisible();
  // EntryLog offers the button only while voided is undefined, so a marked entry can't be marked
  // again.
  await expect.element(button('Mark Note 1 as entered in error')).not.toBeInTheDocument();
});

test('a form that opens above what is in sight is seen from its title on, however long it is', async () => {
  function Visits() {
    const [isOpen, setOpen] = useState(false);
    const draft = useDraft({ first: { note: '' }, save: async () => {} });
    // The body is 300 pixels high and the earlier visits take 900, so the button is reached only
    // by scrolling down, while the form opens at the top, out of sight. With its 500 pixel filler
    // the form is taller than the body: scrolling to its end would leave the title hidden.
    return (
      <div className="ui-panel-body" style={{ height: 300 }}>
        {isOpen && (
          <PageCard title="Record visit">
            <InlineForm draft={draft} submit="Save" onClose={() => setOpen(false)}>
              <TextInput label="Findings" {...draft.field('note')} />
              <div style={{ height: 500 }} />
            </InlineForm>
          </PageCard>
        )}
        <div style={{ flex: 'none', height: 900 }}>Earlier visits</div>
        <Button style={{ flex: 'none' }} onClick={() => setOpen(true)}>
          New visit
        </Button>
      </div>
    );
  }
  await render(
    <VeltoProvider>
      <Visits />
    </VeltoProvider>,
  );
  await button('New visit').click();
  await expect.element(page.getByRole('heading', { name: 'Record visit' })).toBeInViewport({ ratio: 1 });
  await expect.element(page.getByLabelText('Findings')).toBeInViewport({ ratio: 1 });
});
