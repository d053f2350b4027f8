/*
 * Shows a short extract of the patient alerts on the dashboard and opens the dialog with all of
 * them. The answer comes from the parent through from, and the level tabs only filter what is
 * already there. The dialog is mounted just while it is open, loads its own complete list and
 * begins with the level chosen here. Rows of both views lead to the same onOpen.
 */
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { SteadyList } from '#ui/table/SteadyList';
import { ViewAll } from '../ViewAll';
import { AlertItem } from './AlertItem';
import { AllAlertsDialog } from './AllAlertsDialog';
import { MissingLevels } from './MissingLevels';
import {
  type AlertFilter,
  alertFilters,
  alertsOf,
  missingLevels,
  noAlertsText,
  type PatientAlert,
  type PatientAlerts,
} from './patientAlerts';

const SHOWN = 3;

interface PatientAlertsCardProps {
  /**
   * Owned by the parent; the retry in MissingLevels calls this state's reload.
   */
  from: LoadedState<PatientAlerts>;
  onOpen: (alert: PatientAlert) => void;
}

/** Patients who need somebody now; the first three, the critical ones before the others. */
export function PatientAlertsCard({ from, onOpen }: PatientAlertsCardProps) {
  // Shared with the dialog only as its first value: changing the level there leaves the card's
  // tabs as they were.
  const [filter, setFilter] = useState<AlertFilter>('all');
  const [showsAll, setShowsAll] = useState(false);
  return (
    <PageCard title="Patient alerts" flush tools={<ViewAll onClick={() => setShowsAll(true)} />}>
      <div className="ov-filter">
        <ViewTabs label="Level" value={filter} onChange={setFilter} options={alertFilters(from.data)} />
      </div>
      <Loaded from={from} failed="The patient alerts could not be loaded.">
        {alerts => {
          // Filtering comes before cutting: with 5 critical and 2 warning patients, the warning
          // tab shows 2, whereas cutting first would leave it empty. The list already has critical
          // patients in front, so the cut under "All" drops warnings first.
          const shown = alertsOf(alerts, filter).slice(0, SHOWN);
          const missing = missingLevels(alerts, filter);
          return (
            <>
              <MissingLevels levels={missing} from={from} />
              <SteadyList as="div">
                {shown.map(alert => (
                  <AlertItem
                    key={`${alert._alertLevel} ${idOf(alert)}`}
                    alert={alert}
                    critical={alert._alertLevel === 'critical'}
                    onOpen={onOpen}
                  />
                ))}
              </SteadyList>
              {shown.length === 0 && missing.length === 0 && (
                <EmptyState
                  type="patients"
                  size="small"
                  {...noAlertsText(alerts, filter, !from.fromCache && !from.error)}
                />
              )}
            </>
          );
        }}
      </Loaded>
      {showsAll && (
        <AllAlertsDialog
          first={filter}
          onClose={() => setShowsAll(false)}
          onOpen={alert => {
            // The dialog is closed before the alert is passed on, so it does not stay open over
            // whatever the parent shows for that patient.
            setShowsAll(false);
            onOpen(alert);
          }}
        />
      )}
    </PageCard>
  );
}
