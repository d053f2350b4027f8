/*
 * Shows the full alert list in a dialog: it loads both levels itself, narrows them by the chosen
 * tab and cuts the result into pages. Filter and page are local state, while rows, missing levels
 * and page count are worked out anew on each render from the loaded answer. A level that failed is
 * reported above the list, and the empty text appears only when no level the filter wants is
 * missing.
 */
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { EmptyState } from '#ui/feedback/EmptyState';
import { ViewTabs } from '#ui/page/ViewTabs';
import { SteadyList } from '#ui/table/SteadyList';
import { AlertItem } from './AlertItem';
import { MissingLevels } from './MissingLevels';
import { PageNavigator } from './PageNavigator';
import {
  type AlertFilter,
  alertFilters,
  alertsOf,
  loadAllAlerts,
  missingLevels,
  noAlertsText,
  type PatientAlert,
} from './patientAlerts';

const PAGE = 8;

interface AllAlertsDialogProps {
  first: AlertFilter;
  onOpen: (alert: PatientAlert) => void;
  onClose: () => void;
}

/** Every critical and warning patient of the facility, page by page. */
export function AllAlertsDialog({ first, onOpen, onClose }: AllAlertsDialogProps) {
  // The caller's filter is only the starting value; a later change of first does not move the
  // tabs.
  const [filter, setFilter] = useState(first);
  const [wanted, setPage] = useState(1);
  const all = useLoaded({ load: loadAllAlerts, changes: ['patients'] });
  return (
    <Dialog title="Patient alerts" onClose={onClose}>
      <ViewTabs
        label="Level"
        value={filter}
        onChange={level => {
          setFilter(level);
          // Page 4 of one level means nothing in another, so each change of level starts again at
          // the first page.
          setPage(1);
        }}
        options={alertFilters(all.data)}
      />
      <Loaded from={all} failed="The patient alerts could not be loaded.">
        {alerts => {
          const rows = alertsOf(alerts, filter);
          const missing = missingLevels(alerts, filter);
          // 17 rows make 3 pages, the last with one row; no rows still make 1, so the page number
          // below never falls to 0.
          const pages = Math.max(1, Math.ceil(rows.length / PAGE));
          // A reload can shorten the list: with page 3 wanted and 9 rows left there are 2 pages,
          // so page 2 is shown instead of an empty slice.
          const page = Math.min(wanted, pages);
          return (
            <>
              <MissingLevels levels={missing} from={all} />
              <SteadyList as="div" className="ov-list">
                {rows.slice((page - 1) * PAGE, page * PAGE).map(alert => (
                  <AlertItem
                    key={`${alert._alertLevel} ${idOf(alert)}`}
                    alert={alert}
                    critical={alert._alertLevel === 'critical'}
                    onOpen={onOpen}
                  />
                ))}
              </SteadyList>
              {rows.length === 0 && missing.length === 0 && (
                <EmptyState
                  type="patients"
                  size="small"
                  {...noAlertsText(alerts, filter, !all.fromCache && !all.error)}
                />
              )}
              <PageNavigator page={page} pages={pages} onPage={setPage} />
            </>
          );
        }}
      </Loaded>
    </Dialog>
  );
}
