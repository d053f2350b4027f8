/*
 * Frames the screen of one trial: it loads the trial, shows the header with its actions and status
 * steps, and draws the chosen tab beneath. `TRIAL_TABS` is the single table behind the tab bar,
 * the check of rights and the component to draw. The chosen tab is kept per trial and checked
 * against the user's rights on each render. The loaded trial and its `reload` go down to the tab,
 * so a change made there or through a status step refreshes header, steps and contents together.
 */
import { Button } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import type { ComponentType } from 'react';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import type { Trial } from '../services/researchRecords';
import { type ResearchRight, TRIAL_STATUS_ACTIONS, type TrialStatus } from '../services/researchRules';
import { RESEARCH_CHANGES, researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';
import { usePlace } from '../usePlace';
import { TRIAL_STATUSES } from '../vocabulary';
import { TrialAuditTab } from './TrialAuditTab';
import { TrialCandidatesTab } from './TrialCandidatesTab';
import { TrialConsentTab } from './TrialConsentTab';
import { TrialCriteriaTab } from './TrialCriteriaTab';
import { TrialOverviewTab } from './TrialOverviewTab';
import { TrialScreeningLogTab } from './TrialScreeningLogTab';

/**
 * What a tab receives. A tab file such as `TrialAuditTab` takes this with `import type`, which is
 * gone at run time; an ordinary import would make a circle with this module, whose `TRIAL_TABS`
 * reads the components while loading.
 */
export interface TrialTabProps extends Pick<ScreenProps, 'onNavigate'> {
  study: Trial;
  /** Loads the trial anew. */
  reload: () => Promise<void>;
  /**
   * Lets a tab switch to another one, by the same function the tab bar uses.
   */
  show: (tab: TrialTab) => void;
}

interface Tab {
  label: string;
  /**
   * Without a right the tab is offered to whoever can open the trial.
   */
  right?: ResearchRight;
  Content: ComponentType<TrialTabProps>;
}

/**
 * The order of the keys is the order of the tabs on screen. `satisfies` checks the shape of the
 * entries yet keeps the exact keys, from which `TrialTab` is derived; a plain annotation would
 * widen them to string. `overview` must stay free of a right, because it is the fallback for
 * everyone.
 */
export const TRIAL_TABS = {
  overview: { label: 'Overview', Content: TrialOverviewTab },
  criteria: { label: 'Criteria', Content: TrialCriteriaTab },
  candidates: { label: 'Candidates', right: 'readCandidates', Content: TrialCandidatesTab },
  log: { label: 'Screening log', right: 'readCandidates', Content: TrialScreeningLogTab },
  consent: { label: 'Consent', right: 'readConsent', Content: TrialConsentTab },
  audit: { label: 'Audit', right: 'readAudit', Content: TrialAuditTab },
} satisfies Record<string, Tab>;
export type TrialTab = keyof typeof TRIAL_TABS;

const change = statusActionOf<Trial>();
/**
 * Turns the steps allowed from the trial's present status into buttons; a status without an entry
 * offers none. A step to `closed` gets the critical tone, a title of its own and a warning,
 * because it cannot be undone. Another step is `main` if marked primary and otherwise has no tone.
 */
const stepsOf = (trial: Trial): StatusAction<Trial>[] =>
  (TRIAL_STATUS_ACTIONS[trial.status as TrialStatus] ?? []).map(({ to, label, primary }) =>
    change({
      label,
      tone: to === 'closed' ? 'critical' : primary ? 'main' : undefined,
      title: to === 'closed' ? `Close ${trial.protocolNumber}?` : undefined,
      warn:
        to === 'closed' &&
        (() =>
          'A closed trial stops nightly matching and trial alerts and cannot be reopened. Its records and audit trail stay.'),
      keep: 'Cancel',
      needsConnection: true,
      send: ({ _id }) => researchService.setStatus(_id, to),
      done: `${trial.protocolNumber} is ${TRIAL_STATUSES.label(to).toLowerCase()}`,
    }),
  );

interface TrialDetailProps extends ScreenProps {
  studyId: string;
  /**
   * Any string may arrive here, so it is checked before use and ignored if it names no tab on
   * offer.
   */
  initialTab?: string;
}

/** One trial: its state, and in tabs what is done in it from day to day. */
export function TrialDetail({ studyId, initialTab, onNavigate }: TrialDetailProps) {
  const { can } = useResearch();
  const trial = useLoaded({
    choice: [studyId],
    changes: RESEARCH_CHANGES,
    load: signal => researchService.getStudy(studyId, signal),
  });
  // Leaves the tabs whose right the user holds or that need none. The cast restores the key type,
  // which `Object.entries` reduces to string.
  const tabs = (Object.entries(TRIAL_TABS) as [TrialTab, Tab][]).filter(
    ([, { right }]) => !right || can(right),
  );
  // Turns down unknown names as well as tabs the user has no right to, since it searches the
  // filtered list and not `TRIAL_TABS`.
  const isOffered = (name: unknown): name is TrialTab => tabs.some(([id]) => id === name);
  const [chosen, show] = useKept<TrialTab>(
    `research trial ${studyId}`,
    'overview',
    isOffered(initialTab) ? initialTab : undefined,
  );
  // The kept name is checked again, because rights may differ from when it was chosen. With
  // `audit` kept and no `readAudit` right, the user gets `overview` instead of a tab missing from
  // the bar.
  const tab = isOffered(chosen) ? chosen : 'overview';
  const { Content } = TRIAL_TABS[tab];
  // Called outside `Loaded` because a hook has to run on each render, also while there is no trial
  // yet; until then it receives undefined.
  usePlace(trial.data?.protocolNumber);
  // `StatusActions` gets the loader itself as `reload`, so after a status change the trial is
  // fetched anew and `stepsOf` offers the steps of the new status.
  return (
    <Loaded from={trial} failed="The trial could not be loaded.">
      {study => (
        <>
          <PageHeader
            back={
              <Button
                variant="subtle"
                color="gray"
                px={8}
                aria-label="Back to the trials"
                onClick={() => onNavigate('trials')}
              >
                <IconArrowLeft size={20} />
              </Button>
            }
            title={
              <>
                {study.protocolNumber} <TRIAL_STATUSES.Badge of={study.status} />
              </>
            }
            detail={[study.title, study.phase, study.studyType].filter(Boolean).join(' · ')}
          >
            {can('editStudies') && study.status !== 'closed' && (
              <Button variant="default" onClick={() => onNavigate('editTrial', { studyId })}>
                Edit
              </Button>
            )}
            {can('runCohorts') && (
              <Button variant="default" onClick={() => onNavigate('cohort', { studyId })}>
                Cohort
              </Button>
            )}
            {can('readExports') && (
              <Button variant="default" onClick={() => onNavigate('exports', { studyId })}>
                Export
              </Button>
            )}
          </PageHeader>
          <div className="rs-bar">
            <ViewTabs
              label="Parts of the trial"
              value={tab}
              onChange={show}
              options={tabs.map(([value, { label }]) => ({ value, label }))}
            />
            {can('editStudies') && (
              <StatusActions
                of={study}
                actions={stepsOf(study)}
                about={`${study.protocolNumber} · ${study.title}`}
                reload={trial}
                size="sm"
              />
            )}
          </div>
          <Content study={study} reload={trial.reload} show={show} onNavigate={onNavigate} />
        </>
      )}
    </Loaded>
  );
}
