import { Group, Skeleton, UnstyledButton } from '@mantine/core';
import { IconArrowRight } from '@tabler/icons-react';
import { Fragment, useState } from 'react';
import { expectAnswer } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { DateInput } from '#ui/inputs/DateInput';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { isoDateFromToday } from '../services/surveillanceDays';
import { countText } from '../shared/counts';
import { useGeoScope } from '../shared/useGeoScope';
import { FlowTrendChart } from './FlowTrendChart';
import {
  FLOW_LABELS,
  FLOW_SERIES,
  type FlowSeries,
  flowCounts,
  flowPoints,
  funnelStages,
  type MovementFilters,
} from './movementRules';
import './movement.css';

const SERIES = Object.keys(FLOW_SERIES) as FlowSeries[];

/** Where patients are lost on their way into care. */
export function PatientFlowFunnelTab({ regionCode, facilityType }: MovementFilters) {
  const { countryCode, isNationalScope } = useGeoScope();
  const [date, setDate] = useState(() => isoDateFromToday());
  const [days, setDays] = useState(14);
  const [visible, setVisible] = useState<readonly FlowSeries[]>(SERIES);
  const place = [countryCode, regionCode, facilityType];
  const counts = useLoaded({
    choice: [...place, date],
    load: async signal =>
      flowCounts(
        expectAnswer(
          await surveillanceApiClient.getPatientFlow({ date, regionCode, facilityType }, { signal }),
        ),
      ),
  });
  const points = useLoaded({
    choice: [...place, days],
    load: async signal => {
      const query = { date: isoDateFromToday(), days, regionCode, facilityType };
      return flowPoints(await surveillanceApiClient.getPatientFlowSeries(query, { signal }));
    },
  });
  const toggle = (series: FlowSeries) =>
    setVisible(visible.includes(series) ? visible.filter(each => each !== series) : [...visible, series]);
  return (
    <>
      <PageCard
        title={`${regionCode || facilityType || !isNationalScope ? '' : 'National '}Patient Flow — ${formatDay(date)}`}
        tools={
          <Group gap={8}>
            <label htmlFor="flow-date">Date</label>
            <DateInput id="flow-date" w={150} value={date} onChange={event => setDate(event.target.value)} />
          </Group>
        }
      >
        <Loaded
          from={counts}
          failed="The patient flow could not be loaded."
          skeleton={<Skeleton height={98} radius="md" />}
        >
          {known => (
            <ol className="smv-funnel">
              {funnelStages(known).map(({ code, count, drop }, at) => (
                <Fragment key={code}>
                  {at > 0 && <IconArrowRight size={18} aria-hidden />}
                  <li>
                    <strong>{countText(count)}</strong>
                    <span>{FLOW_LABELS[code]}</span>
                    {drop !== undefined && <small>↓ {drop}% drop</small>}
                  </li>
                </Fragment>
              ))}
            </ol>
          )}
        </Loaded>
      </PageCard>
      <div className="smv-trend">
        <PageCard
          title="Flow Trend"
          tools={
            <Group gap="md">
              {SERIES.map(series => (
                <UnstyledButton
                  key={series}
                  className="smv-series"
                  aria-pressed={visible.includes(series)}
                  onClick={() => toggle(series)}
                >
                  <i style={{ background: FLOW_SERIES[series] }} />
                  {FLOW_LABELS[series]}
                </UnstyledButton>
              ))}
              <ViewTabs
                label="Days of the trend"
                value={String(days)}
                onChange={count => setDays(Number(count))}
                options={['7', '14', '30'].map(value => ({ value, label: `${value} days` }))}
              />
            </Group>
          }
        >
          <Loaded
            from={points}
            failed="The trend could not be loaded."
            empty={<p className="smv-none">No trend data available.</p>}
          >
            {known => <FlowTrendChart points={known} visibleSeries={visible} />}
          </Loaded>
        </PageCard>
      </div>
    </>
  );
}
