import { UnstyledButton } from '@mantine/core';
import { IconChevronRight } from '@tabler/icons-react';
import { useState } from 'react';
import { readAllPages } from '#core/kit/allPages';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { nameOfCode } from '../../audit/events/eventLogRules';
import { type GpCapture, gpCaptureOf } from '../../services/gpCapture';
import { surveillanceApiClient } from '../../services/surveillanceApiClient';
import { type SurveillanceEvent, surveillanceEventOf } from '../../services/surveillanceEvent';
import { countText, shortId } from '../../shared/counts';
import { DayRange, lastThirtyDays } from '../../shared/DayRange';
import { SurveillancePagination } from '../../shared/SurveillancePagination';
import { useGeoScope } from '../../shared/useGeoScope';
import { usePaged } from '../../shared/usePaged';
import { useSurveillanceNames } from '../../shared/useSurveillanceNames';
import { EVENT_MAPPING_INDICATORS, ownSignals, signalColor } from './feedRules';
import '../classification.css';

/** What the programmes count of one tally. */
function Signals({ capture, onCount }: { capture: GpCapture; onCount: (count: number) => void }) {
  const names = useSurveillanceNames();
  const { _id, eventDate, facilityId } = capture;
  const signals = useLoaded({
    choice: [_id],
    load: async signal => {
      const query = {
        sourceType: 'gp_mobile',
        from: eventDate || undefined,
        to: eventDate || undefined,
        facilityId,
      };
      const { rows } = await readAllPages<SurveillanceEvent>(
        async (page, limit) =>
          surveillanceEventOf.page(
            await surveillanceApiClient.getEvents({ ...query, page, limit }, { signal }),
          ),
        { keys: ['rows'] },
      );
      const own = ownSignals(rows, _id);
      onCount(own.length);
      return own;
    },
  });
  return (
    <Loaded from={signals} named={names.isThere} failed="The signals of this capture could not be loaded.">
      {events => (
        <ul className="scl-signals">
          {events.length > 0
            ? events.map(event => (
                <li key={event._id}>
                  <Tag dot color={signalColor(event.programCode)}>
                    {nameOfCode(event.programCode, names) || '—'}
                  </Tag>
                  <span>{nameOfCode(event.indicatorCode, { codes: names.indicators }) || '—'}</span>
                  <b>{event.countValue ?? 1}</b>
                  <small>OK</small>
                </li>
              ))
            : EVENT_MAPPING_INDICATORS.map(([programme, indicator, label]) => (
                <li key={indicator}>
                  <Tag dot color={signalColor(programme)}>
                    {nameOfCode(programme, names)}
                  </Tag>
                  <span>{label}</span>
                  <b>—</b>
                  <small>no data</small>
                </li>
              ))}
        </ul>
      )}
    </Loaded>
  );
}

/** The tallies of practices, each with the signals that came of it. */
export function GpCaptureBreakdown() {
  const names = useSurveillanceNames();
  const { countryCode } = useGeoScope();
  const [days, setDays] = useState(lastThirtyDays);
  const [open, setOpen] = useState<string>();
  // What was opened once stays there, so that nothing is read twice.
  const [seen, setSeen] = useState<ReadonlySet<string>>(new Set());
  const [counts, setCounts] = useState<ReadonlyMap<string, number>>(new Map());
  const list = usePaged({
    choice: [countryCode],
    view: [days.from, days.to],
    changes: ['surveillance-gp-captures'],
    ask: (page, signal) => surveillanceApiClient.getGpHistory({ page, limit: 20, ...days }, { signal }),
    read: gpCaptureOf.page,
  });
  const press = (id: string) => {
    setOpen(open === id ? undefined : id);
    setSeen(new Set(seen).add(id));
  };
  return (
    <PageCard flush title="GP captures" tools={<DayRange value={days} onChange={setDays} />}>
      <Loaded
        from={list.loaded}
        failed="The captures could not be loaded."
        named={names.isThere}
        isEmpty={({ rows }) => rows.length === 0}
        empty="No GP captures found for this period."
      >
        {({ rows }) =>
          rows.map(capture => {
            const { _id } = capture;
            const signals = capture.signals ?? counts.get(_id);
            return (
              <div key={_id} className="scl-capture">
                <UnstyledButton aria-expanded={open === _id} onClick={() => press(_id)}>
                  <IconChevronRight size={16} aria-hidden />
                  <b>
                    {formatDay(capture.eventDate)} · {capture.facilityName || shortId(capture.facilityId)}
                  </b>
                  {capture.author && <span>· {capture.author}</span>}
                  <Tag>{nameOfCode(capture.programCode, names) || '—'}</Tag>
                  <span>{countText(signals)} signals</span>
                </UnstyledButton>
                {seen.has(_id) && (
                  <div hidden={open !== _id}>
                    <Signals
                      capture={capture}
                      onCount={count => setCounts(before => new Map(before).set(_id, count))}
                    />
                  </div>
                )}
              </div>
            );
          })
        }
      </Loaded>
      {names.isThere && (
        <SurveillancePagination page={list.page} totalPages={list.totalPages} onPage={list.setPage} />
      )}
    </PageCard>
  );
}
