/*
 * Shows the programmes in a searchable list and the chosen one beside it with its indicators. The
 * page owns the list, the choice and the state of the programme form, while the details load the
 * full record and the indicators by themselves. Saving a programme, deactivating it or adding an
 * indicator raises a window event and also loads the data here again; editing or removing an
 * indicator just loads again. The controls that change something appear only for users with the
 * "define" right.
 */
import { Button, Group, Title, UnstyledButton } from '@mantine/core';
import { IconArrowLeft, IconPlus } from '@tabler/icons-react';
import { useCallback, useEffect, useRef, useState } from 'react';
import { counted } from '#core/display/counts';
import { raise } from '#core/events/windowEvents';
import { capital } from '#core/kit/words';
import { StateTag } from '#ui/badges/StateTag';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded, LoadFailed, Oldness } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { SearchBox } from '#ui/page/Toolbar';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import {
  type SurveillanceIndicator,
  type SurveillanceProgramme,
  surveillanceIndicatorOf,
  surveillanceProgrammeOf,
} from '../services/surveillanceProgramme';
import { maySurveillance } from '../services/surveillanceRights';
import { AddIndicatorDialog, EditIndicatorDialog } from './IndicatorDialogs';
import { ProgrammeFormDialog } from './ProgrammeFormDialog';
import { ProgrammeIndicatorsTable } from './ProgrammeIndicatorsTable';
import { firstSelected, programmeDay, reportingText, searchProgrammes } from './programmeRules';
import './programmes.css';

interface ProgrammesPageProps {
  /** The identifier or code of a programme that was chosen elsewhere. */
  initialSelected?: string;
  /**
   * Without it the page shows no back button.
   */
  onBack?: () => void;
}

/**
 * Ignores case, so "Inactive" and "INACTIVE" both count. An empty status is not inactive, which
 * fits the "Active" that is displayed for it.
 */
const isInactive = ({ status }: SurveillanceProgramme) => status.toLowerCase() === 'inactive';

/** The page itself stands still, and its two halves scroll. */
function useFittingPage() {
  const place = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const main = place.current?.closest('[data-shell-main]');
    main?.classList.add('surv-prog-fit');
    return () => main?.classList.remove('surv-prog-fit');
  }, []);
  return place;
}

/** What the country watches, and what facilities report for it. */
export function ProgrammesPage({ initialSelected, onBack }: ProgrammesPageProps) {
  const place = useFittingPage();
  // Decides which controls are drawn here, and is handed down to the details and the indicator
  // table.
  const mayDefine = maySurveillance('define');
  // Narrows the list on the left only. The chosen programme is looked up among all of them, so its
  // details stay when the search hides it.
  const [search, setSearch] = useState('');
  // Undefined means that nothing has been chosen yet. The first choice is set during render, which
  // React permits for a component's own state as long as a condition ends it; firstSelected must
  // therefore give a defined value for a list that is not empty, or the render would repeat.
  const [selected, setSelected] = useState<string>();
  // Has three states: undefined is closed, an empty object is a new programme, and an object with
  // a programme is an edit.
  const [form, setForm] = useState<{ programme?: SurveillanceProgramme }>();
  const programmes = useLoaded({
    every: 30_000,
    changes: ['surveillance-programmes'],
    // Asks for at most 50 programmes; the search and the choice work on what this brings. The
    // signal lets a running request be aborted.
    load: async signal =>
      surveillanceProgrammeOf.list(await surveillanceApiClient.getProgrammes({ limit: 50 }, { signal })),
  });
  // An empty list stands in until data is there. The markup below still looks at programmes.data
  // itself, to tell a failed first load from a list that is really empty.
  const all = programmes.data ?? [];
  // Once, when there is something to choose from: later loads leave the choice alone.
  if (selected === undefined && all.length > 0) setSelected(firstSelected(all, initialSelected));
  // Undefined when the chosen programme is not in the list; the right half then shows its empty
  // state.
  const entry = all.find(({ _id }) => _id === selected);

  // Has to stay below the hooks, because React needs the same hooks in the same order on every
  // render.
  if (programmes.loading)
    return (
      <EmptyState
        type="dashboard"
        title="Loading Programmes..."
        description="Fetching surveillance configuration."
      />
    );
  // A list entry avoids saying the same thing twice. With code "NCD-001" and name "Diabetes" the
  // first line is the code and the second the name; with a name alone, the name moves up and the
  // second line falls back to the description.
  return (
    <div className="spr-page" ref={place}>
      <aside aria-label="Programmes">
        {onBack && (
          <Button variant="subtle" leftSection={<IconArrowLeft size={16} />} onClick={onBack}>
            Back to Overview
          </Button>
        )}
        <Group justify="space-between" wrap="nowrap">
          <Title order={2}>Programmes</Title>
          {mayDefine && (
            <Button size="xs" leftSection={<IconPlus size={14} />} onClick={() => setForm({})}>
              Add
            </Button>
          )}
        </Group>
        <SearchBox value={search} onChange={setSearch} placeholder="Search programmes…" width={252} />
        {programmes.data && <Oldness from={programmes} />}
        <div className="spr-list">
          {programmes.data === undefined && Boolean(programmes.error) && (
            <LoadFailed
              error={programmes.error}
              what="The programmes could not be loaded."
              onRetry={programmes.reload}
              busy={programmes.refreshing}
            />
          )}
          {searchProgrammes(all, search).map(programme => (
            <UnstyledButton
              key={programme._id}
              aria-current={programme._id === selected || undefined}
              onClick={() => setSelected(programme._id)}
            >
              <span>
                <b>{programme.code || programme.name || 'Unnamed'}</b>
                <StateTag>{capital(programme.status || 'active')}</StateTag>
              </span>
              <span>
                {(programme.code && programme.name) ||
                  programme.description ||
                  programme.sub ||
                  'No description'}
              </span>
              <small>
                {counted(programme.indicatorCount ?? 0, 'indicator')} <SyncPendingBadge item={programme} />
              </small>
            </UnstyledButton>
          ))}
          {programmes.data?.length === 0 && (
            <EmptyState size="small" title="No Programmes" description="No surveillance modules found." />
          )}
        </div>
      </aside>
      <main>
        {entry ? (
          <ProgrammeDetails
            key={entry._id}
            entry={entry}
            mayDefine={mayDefine}
            onEdit={programme => setForm({ programme })}
            reloadList={programmes.reload}
          />
        ) : (
          <EmptyState
            type="search"
            title="No Programme Selected"
            description="Select a programme from the sidebar to view details and indicators."
          />
        )}
      </main>
      <ProgrammeFormDialog
        isOpen={form !== undefined}
        programme={form?.programme}
        onClose={() => setForm(undefined)}
        onSuccess={saved => {
          // Tells listeners elsewhere in the window; the list of this page is loaded again
          // separately below.
          raise('surveillance:programmes-updated');
          // Whoever makes a programme goes on with its indicators.
          if (!form?.programme && saved._id) setSelected(saved._id);
          // Not awaited, so the dialog can close at once. A new programme that was just selected
          // appears in the details as soon as the loaded list contains it.
          void programmes.reload();
        }}
      />
    </div>
  );
}

interface ProgrammeDetailsProps {
  /**
   * The list's version of the programme, shown until the full record has arrived.
   */
  entry: SurveillanceProgramme;
  mayDefine: boolean;
  onEdit: (programme: SurveillanceProgramme) => void;
  reloadList: () => Promise<void>;
}

/**
 * The page gives this component the programme's _id as its key, so choosing another programme
 * mounts it anew. Open dialogs, loaded data and action errors of the former programme do not carry
 * over.
 */
function ProgrammeDetails({ entry, mayDefine, onEdit, reloadList }: ProgrammeDetailsProps) {
  const { _id } = entry;
  const prompt = usePrompt();
  const [adding, setAdding] = useState(false);
  // Is both the indicator to edit and the sign that the edit dialog is open; clearing it closes
  // the dialog.
  const [edited, setEdited] = useState<SurveillanceIndicator>();
  // Loaded apart from the list, so the header can show the full record while the list keeps its
  // own rhythm.
  const record = useLoaded({
    changes: ['surveillance-programmes'],
    load: async signal =>
      surveillanceProgrammeOf.one(await surveillanceApiClient.getProgramme(_id, { signal })),
  });
  const indicators = useLoaded({
    changes: ['surveillance-indicators'],
    // Asks for at most 100 indicators of this programme. The table pages through them on the
    // device, without further requests.
    load: async signal =>
      surveillanceIndicatorOf.list(
        await surveillanceApiClient.listIndicators({ programId: _id, limit: 100 }, { signal }),
      ),
  });
  // What waits on this device stands in the list; the record is as the server has it.
  const programme = record.data ?? entry;
  const name = programme.name || programme.code;
  // Three places can show a change: the header, the indicator table and the list with its
  // indicator counts. The loads run side by side, and the promise settles with all of them or with
  // the first rejection.
  const reload = async () => {
    await Promise.all([record.reload(), indicators.reload(), reloadList()]);
  };

  const deactivate = useAction(() => surveillanceApiClient.deactivateProgramme(_id), {
    done: 'Programme deactivated',
    failed: 'Failed to deactivate programme.',
    // The reload is not awaited here, so the action does not wait for the three loads.
    onDone: () => {
      raise('surveillance:programmes-updated');
      void reload();
    },
  });
  // Nothing is sent unless the user agrees. The button that leads here is disabled while the
  // action runs and once the programme is inactive.
  const askToDeactivate = async () => {
    const agreed = await prompt.confirm({
      title: 'Deactivate programme',
      message: `Deactivate "${name}"? This will mark the programme inactive across the dashboard.`,
      confirmLabel: 'Deactivate',
      danger: true,
    });
    if (agreed) await deactivate.run();
  };
  // The id comes in with run, so one action serves all rows and its error has a single place above
  // the summary.
  const remove = useAction((id: string) => surveillanceApiClient.deleteIndicator(id), {
    done: 'Indicator removed',
    failed: 'Failed to remove indicator.',
    reload: { reload },
  });
  // Taken out so that the callback below depends on run and not on the whole action object.
  const { run } = remove;
  // The table builds its columns from this handler, so a new function on each render would rebuild
  // them each time. It stays the same while prompt and run do.
  const askToRemove = useCallback(
    async (indicator: SurveillanceIndicator) => {
      const agreed = await prompt.confirm({
        title: 'Remove indicator',
        message: `Remove indicator "${indicator.name || indicator.code}"? This action cannot be undone.`,
        confirmLabel: 'Remove',
        danger: true,
      });
      if (agreed) await run(indicator._id);
    },
    [prompt, run],
  );

  // Judged by the loaded record when there is one, otherwise by the list entry.
  const inactive = isInactive(programme);
  // The category is made readable for display: "INFECTIOUS_DISEASE" becomes "INFECTIOUS DISEASE",
  // and an empty one shows as "NCD". The reporting text is worked out with no indicators until
  // they have loaded. A facility count of 0 shows as a dash, just like a missing one.
  return (
    <>
      <header className="spr-head">
        <div>
          <Title order={1}>
            <b>{programme.code || 'PROG'}</b> — {programme.name || 'General Programme'}{' '}
            <StateTag>{capital(programme.status || 'Active')}</StateTag>
          </Title>
          <p>
            Programme code: {programme.code || _id} · Created {programmeDay(programme.createdAt)} · Last
            updated {programmeDay(programme.updatedAt)}
          </p>
          {programme.description && <p>{programme.description}</p>}
        </div>
        {mayDefine && (
          <Group gap="xs" wrap="nowrap">
            <Button variant="default" onClick={() => onEdit(programme)}>
              Edit Programme
            </Button>
            <Button variant="default" disabled={inactive || deactivate.busy} onClick={askToDeactivate}>
              {deactivate.busy ? 'Deactivating...' : inactive ? 'Inactive' : 'Deactivate'}
            </Button>
          </Group>
        )}
      </header>
      <ActionErrors of={[deactivate, remove]} />
      <p className="spr-summary">
        <span>
          Category: <b>{(programme.category || 'NCD').replace(/_/g, ' ').toUpperCase()}</b>
        </span>
        <span>
          Reporting: <b>{reportingText(programme, indicators.data ?? [])}</b>
        </span>
        <span>
          Facilities reporting: <b>{programme.facilitiesReporting || '—'}</b>
        </span>
      </p>
      <Loaded from={indicators} failed="The indicators could not be loaded.">
        {rows => (
          <ProgrammeIndicatorsTable
            indicators={rows}
            canAdd={_id !== ''}
            mayChange={mayDefine}
            onAdd={() => setAdding(true)}
            onEdit={setEdited}
            onRemove={askToRemove}
          />
        )}
      </Loaded>
      <AddIndicatorDialog
        isOpen={adding}
        programmeId={_id}
        programmeName={name}
        onClose={() => setAdding(false)}
        onSuccess={() => {
          // A new indicator changes the programme's count, so other listeners are told as well.
          raise('surveillance:programmes-updated');
          void reload();
        }}
      />
      <EditIndicatorDialog
        isOpen={edited !== undefined}
        indicator={edited}
        onClose={() => setEdited(undefined)}
        onSuccess={() => void reload()}
      />
    </>
  );
}
