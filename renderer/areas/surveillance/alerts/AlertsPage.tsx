/*
 * Shows the alerts with their figures, filters and paging, and exports them as CSV. useAlerts
 * holds the state: filters, period, counts, the list and the time of the last check all come from
 * it, and the controls only call its functions. A step taken in a row goes back to it through
 * stepped. The page adds names for programmes and areas, and holds the rows and the paging back
 * until both are there.
 */
import { Anchor, Button, Select, Text } from '@mantine/core';
import { IconArrowLeft, IconSettings } from '@tabler/icons-react';
import { useMemo } from 'react';
import { counted } from '#core/display/counts';
import { asText, type Fields, inside } from '#core/kit/answers';
import { formatTime } from '#core/kit/dates';
import { forSpreadsheets } from '#core/kit/spreadsheets';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { Toast } from '#ui/feedback/Toast';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { download } from '#ui/files/saveFile';
import { PeriodPicker } from '#ui/inputs/PeriodPicker';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { SteadyList } from '#ui/table/SteadyList';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { isoDateFromToday } from '../services/surveillanceDays';
import { tileValue } from '../shared/counts';
import { SurveillancePagination } from '../shared/SurveillancePagination';
import { useAreas } from '../shared/useAreas';
import { useSurveillanceNames } from '../shared/useSurveillanceNames';
import { severityTone } from '../vocabulary';
import { AlertRow } from './AlertRow';
import { ALERT_PERIODS } from './alertRules';
import { useAlerts } from './useAlerts';
import './alerts.css';

/**
 * These words serve as label and as filter value alike, so they have to match what the filters
 * expect. The query sends the state in lower case.
 */
const STATES = ['All', 'New', 'Acknowledged', 'Investigating', 'Resolved'];
const SEVERITIES = [
  { value: 'critical', label: 'Critical' },
  { value: 'alert', label: 'Alert' },
  { value: 'watch', label: 'Watch' },
];

/**
 * Asks for the same selection as the given query, with the format added last, so that a format in
 * the query could not replace it.
 */
async function exportAlertsCsv(query: object) {
  const answer = await surveillanceApiClient.exportAlerts({ ...query, format: 'csv' });
  // The file may come wrapped in data or as the bare answer. If neither is text, the error below
  // stops the export before anything is saved.
  const text = inside(answer).data ?? answer;
  if (typeof text !== 'string') throw new Error('The server sent no file.');
  // forSpreadsheets works on the finished text, just as it does for the aggregates. It comes
  // before the Blob, since the content of a Blob can no longer be changed.
  const file = new Blob([forSpreadsheets(text)], { type: 'text/csv;charset=utf-8' });
  download(file, `surveillance-alerts-${isoDateFromToday()}.csv`);
}

/**
 * Tells apart four cases. If the list is behind, the text names the last successful check, or says
 * that there was none. Otherwise it gives the time of the check and the rhythm, and leaves the
 * time out as long as there is none.
 */
function checkedText(at: Date | undefined, isBehind: boolean): string {
  if (isBehind) return at ? `Not checked since ${formatTime(at)}` : 'Not checked yet';
  return at ? `Checked ${formatTime(at)}, again every 30 seconds` : 'Checked every 30 seconds';
}

interface AlertsPageProps {
  /** The alert, or the state, with which somebody comes from another page. */
  wanted: Fields;
  onBack: () => void;
  onConfigureRules: () => void;
}

/** What the rules have found, and who has to look at it. */
export function AlertsPage({ wanted, onBack, onConfigureRules }: AlertsPageProps) {
  // One object serves the whole page. Rows get it as their reload as well, so that a step can load
  // the list again.
  const alerts = useAlerts(wanted);
  const { filters, change, counts, list } = alerts;
  const names = useSurveillanceNames();
  const areas = useAreas();
  // Programme and area names load apart from the alerts. Both have to be there, or rows would show
  // codes first and change to names a moment later. The paging below the list waits for the same
  // flag.
  const isNamed = names.isThere && areas.isThere;
  // An area whose code appears among the regions as well as the districts is kept as a region
  // only. Mantine's Select throws an error on options with the same value, even across groups, so
  // a single duplicate would take the page down.
  const places = useMemo(
    () => [
      { group: 'Regions', items: areas.regions },
      {
        group: 'Districts',
        items: areas.districts.filter(({ value }) => !areas.regions.some(region => region.value === value)),
      },
    ],
    [areas],
  );
  // Exports by alerts.query, the query that useAlerts provides, so the page does not put the
  // filters together a second time.
  const save = useAction(() => exportAlertsCsv(alerts.query), {
    done: false,
    // Shows one fixed sentence for each failure, be it the request or an answer without a file.
    // The text of the error itself does not reach the user.
    onFailed: () => Toast.error('The alerts could not be exported.'),
  });
  // Passes the loading state along with the number, so that tileValue can tell a figure that is
  // not there yet from a real 0.
  const count = (name: 'newCount' | 'investigating' | 'critical' | 'total') =>
    tileValue(counts, counts.data?.[name]);

  // A cached list or a failed load makes the header say since when nothing was checked, even while
  // older rows still show. The filters keep an empty string for "not set", but Mantine's Select
  // wants null to show its placeholder, hence the change to null on the way in and back on the way
  // out. Whether the list is empty is judged by the loaded page, while the rows drawn are
  // alerts.rows. A programme without a known name shows as it came.
  return (
    <>
      <PageHeader
        title="Alerts"
        detail={checkedText(alerts.checkedAt, Boolean(list.loaded.fromCache || list.loaded.error))}
      >
        <Button variant="subtle" leftSection={<IconArrowLeft size={16} />} onClick={onBack}>
          Overview
        </Button>
        <SaveFileButton of={save}>Export</SaveFileButton>
        <Button variant="default" leftSection={<IconSettings size={16} />} onClick={onConfigureRules}>
          Alert rules
        </Button>
      </PageHeader>
      <StatTiles
        tiles={[
          { label: 'New', value: count('newCount'), color: counts.data?.newCount ? 'critical' : undefined },
          { label: 'Investigating', value: count('investigating') },
          {
            label: 'Critical',
            value: count('critical'),
            color: counts.data?.critical ? 'critical' : undefined,
          },
          { label: 'Total', value: count('total') },
        ]}
      />
      <section className="sal-list" aria-label="Alerts">
        <div className="sal-tools">
          <ViewTabs
            label="Status"
            value={filters.status}
            onChange={status => change({ status })}
            options={STATES.map(value => ({ value, label: value }))}
          />
          {/* Beside the tabs: below them it would push the rows away each time that it comes or goes. */}
          <Text size="sm" c="gray.7" ml="auto">
            {/* The number stands first: what is pressed ends the line, and stays in its place as the number comes. */}
            {list.loaded.data && counted(list.loaded.data.total, 'alert')}
            {alerts.olderOpen > 0 && (
              <>
                {list.loaded.data && ' · '}
                {counted(alerts.olderOpen, 'older alert still waits', 'older alerts still wait')} ·{' '}
                <Anchor component="button" type="button" fz="sm" onClick={() => alerts.setPeriod('all')}>
                  Show all days
                </Anchor>
              </>
            )}
          </Text>
        </div>
        <div className="sal-tools">
          <SearchBox
            value={filters.search}
            onChange={search => change({ search })}
            placeholder="Search alerts"
            width={220}
          />
          <Select
            aria-label="Severity"
            placeholder="Severity"
            w={130}
            clearable
            data={SEVERITIES}
            value={filters.severity || null}
            onChange={severity => change({ severity: severity ?? '' })}
          />
          <Select
            aria-label="Programme"
            placeholder="Programme"
            w={165}
            clearable
            data={names.programmeOptions}
            value={filters.programCode || null}
            onChange={programCode => change({ programCode: programCode ?? '' })}
          />
          <Select
            aria-label="Area"
            placeholder="Area"
            w={165}
            clearable
            searchable
            data={places}
            value={filters.geographyCode || null}
            onChange={geographyCode => change({ geographyCode: geographyCode ?? '' })}
          />
          <PeriodPicker value={alerts.period} onChange={alerts.setPeriod} presets={ALERT_PERIODS} />
          {alerts.narrowed && (
            <Button variant="subtle" onClick={alerts.clear}>
              Clear
            </Button>
          )}
        </div>
        <Loaded
          from={list.loaded}
          failed="The alerts could not be loaded."
          named={isNamed}
          isEmpty={({ rows }) => rows.length === 0}
          empty={alerts.narrowed ? 'No alert fits these filters' : 'No alerts in this period'}
        >
          {() => (
            <SteadyList aria-label="Alerts">
              {alerts.rows?.map(alert => (
                <AlertRow
                  key={alert._id}
                  alert={alert}
                  critical={severityTone(alert.severity) === 'critical'}
                  programme={names.codes.get(asText(alert.programme)) ?? alert.programme}
                  place={areas.nameOf(alert.place)}
                  onStepped={alerts.stepped}
                  reload={alerts}
                />
              ))}
            </SteadyList>
          )}
        </Loaded>
        {isNamed && (
          <SurveillancePagination page={list.page} totalPages={list.totalPages} onPage={list.setPage} />
        )}
      </section>
    </>
  );
}
