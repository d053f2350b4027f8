/*
 * Shows one control run with its figures, facts, chart and the patient results it casts doubt on,
 * and opens the dialogs that add a value or override a failure. The run itself is a prop from the
 * page's list, while the chart and the reporting state are loaded here, each on its own, so one
 * can fail while the other shows. Both dialogs get the same reload list, which refreshes all three
 * sources after a save.
 */
import { Button } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { useState } from 'react';
import { asText, idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { type QcRun, qualityControlService } from '../services/qualityControlService';
import { AddQcMeasurementModal } from './AddQcMeasurementModal';
import { LeveyJenningsChart } from './LeveyJenningsChart';
import { QcOverrideModal } from './QcOverrideModal';
import {
  maySupervise,
  QC_LEVELS,
  QC_RUN_STATUSES,
  QC_SHIFTS,
  runDay,
  statusOf,
  twoDecimals,
  wordOf,
} from './qcRules';

interface QcRunDetailProps {
  run: QcRun;
  user: StoredSessionUser;
  onBack: () => void;
  /**
   * Called once an override is saved; the page answers by going back to the list.
   */
  onOverridden: (id: string) => void;
  /** The list that this run comes from: a measurement may change what the server thinks of the run. */
  runs: { reload: () => Promise<void> };
  /** The name of the analyser, where it is known. */
  instrument: string;
}

/**
 * Shared by both loads below, so that the chart and the reporting state are refreshed by the same
 * kinds of change and do not drift apart.
 */
const CHANGES = ['lab-quality-control', 'lab-qc-measurements'];

/** One control: its values around the target, and whether it keeps patients' results back. */
export function QcRunDetail({ run, user, onBack, onOverridden, runs, instrument }: QcRunDetailProps) {
  // One value for both dialogs means that at most one can be open; undefined means neither.
  const [opened, open] = useState<'measurement' | 'override'>();
  const id = idOf(run);
  // A missing id becomes an empty string here, which is what the condition of the reporting load
  // tests for.
  const [equipmentId, testId] = [asText(run.equipmentId), asText(run.testId)];
  const chart = useLoaded({
    choice: [id],
    load: signal => qualityControlService.getQcRunChart(run, id, signal),
    changes: CHANGES,
  });
  // Reporting is asked for by instrument and test, not by run, so the blocked tag speaks of that
  // pair and not of this run alone. With either id missing nothing is asked, and neither reporting
  // tag appears.
  const reporting = useLoaded({
    choice: [equipmentId, testId],
    when: equipmentId !== '' && testId !== '',
    load: signal => qualityControlService.getQcReportingStatus(equipmentId, testId, signal),
    changes: CHANGES,
  });
  const results = chart.data?.results;
  // Keeps three cases apart for the tiles: a number once loaded, null after a failure, undefined
  // while still loading. The ?? lets a real 0 through, so a run without flagged values shows 0 and
  // not a gap.
  const count = (counted: number | undefined) => counted ?? (chart.error ? null : undefined);
  // Empty while the chart is loading or has failed, so the card of doubtful results appears only
  // when the server has named some.
  const doubted = chart.data?.doubted ?? [];
  // Stays undefined until results exist, which count then reads as loading or failed instead of as
  // zero.
  const flagged = results?.filter(each => each.flagged).length;
  // Goes by statusOf, as the badge does, so the button and the badge agree. The Override button
  // also needs a user who may supervise.
  const isFailed = statusOf(run) === 'failed';
  // The list comes along because the run on screen is taken from it: without that reload the badge
  // and the Override button would keep the old status after a new measurement.
  const reload = [runs, chart, reporting];
  const close = () => open(undefined);
  return (
    <>
      <PageHeader
        title={asText(run.testName) || '—'}
        detail={`Lot: ${asText(run.lotNumber) || '—'} • Level: ${wordOf(QC_LEVELS, run.level)} • Shift: ${wordOf(QC_SHIFTS, run.shift)}`}
        back={
          <Button variant="default" leftSection={<IconArrowLeft size={16} />} onClick={onBack}>
            Back to QC Runs
          </Button>
        }
      >
        {reporting.data?.blocked && <Tag color="critical">REPORTING BLOCKED</Tag>}
        {/* Unknown is not free. */}
        {Boolean(reporting.error) && !reporting.data && (
          <Tag color="warning">Not known whether reporting is blocked</Tag>
        )}
        <QC_RUN_STATUSES.Badge of={statusOf(run)} />
        {isFailed && maySupervise(user) && (
          <Button variant="default" c="red.7" onClick={() => open('override')}>
            Override
          </Button>
        )}
        <Button onClick={() => open('measurement')}>+ Add Measurement</Button>
      </PageHeader>
      <StatTiles
        tiles={[
          { label: 'Target Mean', value: twoDecimals(run.targetMean) },
          { label: 'Target SD', value: twoDecimals(run.targetSd) },
          { label: 'Measurements', value: count(results?.length) },
          { label: 'Flagged', value: count(flagged), color: flagged ? 'critical' : undefined },
        ]}
      />
      {doubted.length > 0 && (
        <PageCard title="Results that may be wrong">
          <p>Found since the last good control, and sent or readable already. Measure them again.</p>
          <ul>
            {doubted.map(each => (
              <li key={idOf(each)}>
                {[each.requestNumber, each.patientName, each.testName]
                  .map(asText)
                  .filter(Boolean)
                  .join(' · ')}
              </li>
            ))}
          </ul>
        </PageCard>
      )}
      <PageCard title="Levey-Jennings Chart">
        <FactList
          facts={[
            ['Equipment', instrument || '—'],
            ['Run Date', runDay(run)],
            ['Performed By', asText(run.performedByName)],
            ['Notes', asText(run.notes), true],
            [
              run.overridden ? 'Overridden' : 'Was overridden',
              [
                asText(run.overriddenByName),
                formatDateTime(asText(run.overriddenAt), 'short', ''),
                asText(run.overrideReason),
              ]
                .filter(Boolean)
                .join(' · '),
              true,
            ],
          ]}
        />
        <Loaded
          from={chart}
          failed="The measurements could not be loaded."
          skeleton={<p role="status">Loading chart data...</p>}
        >
          {data => <LeveyJenningsChart data={data} />}
        </Loaded>
      </PageCard>
      {opened === 'measurement' && <AddQcMeasurementModal run={run} reload={reload} onClose={close} />}
      {opened === 'override' && (
        <QcOverrideModal
          run={run}
          user={user}
          reload={reload}
          onOverridden={() => onOverridden(id)}
          onClose={close}
        />
      )}
    </>
  );
}
