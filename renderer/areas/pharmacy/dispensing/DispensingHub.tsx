/*
 * Joins the header, the view switch and the page chosen beneath it. The queue is read once here
 * and passed to the list and the bench, so the header's figures and the rows rest on the same data
 * and filters. Which page shows depends on two kept values: `tab` sets the owings apart, and
 * `view` chooses among the rest. An owing leads back into the queue as a search on the bench.
 */
import { UnstyledButton } from '@mantine/core';
import { useKept } from '#ui/data/useKept';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { durationText } from '../prescriptions/prescriptionWords';
import type { OwingRecord } from '../services/owings';
import { PERIOD_IN_WORDS } from '../vocabulary';
import { DispensingHistory } from './DispensingHistory';
import { DispensingQueue } from './DispensingQueue';
import { OwingsPage } from './OwingsPage';
import { closedWord, isHeld } from './queueRules';
import { ReadyForCollection } from './ReadyForCollection';
import { useDispensingQueue } from './useDispensingQueue';
import './dispensing.css';

type HubTab = 'queue' | 'owings';

/**
 * One row of tabs covers both kept values: "owings" is a tab, the other four are views within the
 * tab "queue".
 */
const VIEWS = [
  { value: 'list', label: 'List' },
  { value: 'bench', label: 'Bench' },
  { value: 'collection', label: 'Collection' },
  { value: 'owings', label: 'Owings' },
  { value: 'history', label: 'History' },
] as const;
type QueueView = Exclude<(typeof VIEWS)[number]['value'], 'owings'>;

interface DispensingHubProps extends ScreenProps {
  initialTab?: HubTab | 'history';
}

/** The counter: what is to be dispensed, what waits for its patient, and what is still owed. */
export function DispensingHub({ initialTab, onNavigate, user }: DispensingHubProps) {
  // History is a view, not a tab: asked for from outside, it opens the tab "queue" and is handed
  // to `view` below.
  const first = initialTab === 'history' ? 'queue' : initialTab;
  const [tab, setTab] = useKept<HubTab>('pharmacy dispensing', 'queue', first);
  const [desk, setDesk] = useKept<'list' | 'bench'>('pharmacy desk', 'list');
  // A figure that counts the queue leads to the queue, whatever was open here before.
  const [view, show] = useKept<QueueView>(
    'pharmacy queue view',
    'list',
    initialTab === 'queue' ? desk : initialTab === 'history' ? initialTab : undefined,
  );
  // Collection and history leave `desk` alone. Whoever goes from the bench to the history and
  // later follows a figure to the queue is back at the bench.
  const setView = (chosen: QueueView) => {
    show(chosen);
    if (chosen === 'list' || chosen === 'bench') setDesk(chosen);
  };
  const queue = useDispensingQueue();
  const { figures, referred } = queue;
  // Closed rows can still be in the queue's rows, but they no longer count as waiting.
  const rows = queue.rows.filter(row => !closedWord(row));
  const held = rows.filter(isHeld).length;
  const urgent = rows.filter(row => row.isUrgent).length;
  // Department and priority are cleared first, since a filter left over could hide the very
  // prescription searched for.
  const openOwing = ({ orderNumber }: OwingRecord) => {
    queue.department.onChange(null);
    queue.priority.onChange(null);
    queue.search.onChange(orderNumber);
    setView('bench');
    setTab('queue');
  };
  // With 12 rows of which 2 are held it reads "10 waiting · 2 on hold". Zero urgent or held drops
  // out, but a median wait of 0 is shown, as only undefined leaves it out.
  const facts = queue.queue.data && [
    `${rows.length - held} ${queue.isSearching ? 'found' : 'waiting'}`,
    urgent > 0 && `${urgent} urgent`,
    held > 0 && `${held} on hold`,
    figures?.medianWait !== undefined &&
      `median wait ${durationText(figures.medianWait)}${figures.target === undefined ? '' : `, target ${figures.target} min`}`,
    figures?.newCount !== undefined && `${figures.newCount} new ${PERIOD_IN_WORDS[queue.period]}`,
  ];
  const detail = (
    <>
      {facts ? facts.filter(Boolean).join(' · ') : ' '}
      {referred > 0 && (
        <>
          {' · '}
          <UnstyledButton className="dq-link" onClick={() => onNavigate('referrals')}>
            {referred} referred out, undecided
          </UnstyledButton>
        </>
      )}
    </>
  );
  return (
    <>
      <PageHeader title="Dispensing" detail={detail}>
        <ViewTabs
          label="View"
          value={tab === 'owings' ? tab : view}
          onChange={chosen => {
            setTab(chosen === 'owings' ? chosen : 'queue');
            if (chosen !== 'owings') setView(chosen);
          }}
          options={VIEWS}
        />
      </PageHeader>
      {tab === 'owings' && <OwingsPage onDispense={openOwing} />}
      {tab === 'queue' && view === 'collection' && <ReadyForCollection user={user} />}
      {tab === 'queue' && view === 'history' && <DispensingHistory user={user} />}
      {tab === 'queue' && (view === 'list' || view === 'bench') && (
        <DispensingQueue state={queue} view={view} user={user} onBench={() => setView('bench')} />
      )}
    </>
  );
}
