import { byServers } from '#core/http/serverTime';
import { formatTime } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import type { DepartmentQueue } from '../../shared/DepartmentQueueBoard';
import { formatWaitMinutes, LONG_WAIT } from '../../workspace/queueRules';

interface QueueCardProps {
  of: DepartmentQueue;
  onOpen?: (enrolmentId: string) => void;
}

const isLong = (minutes: number | undefined) => (minutes ?? 0) >= LONG_WAIT || undefined;

/** How today goes, with those who wait longest. */
export function QueueCard({ of, onOpen }: QueueCardProps) {
  return (
    <PageCard
      title="Queue"
      flush
      tools={of.data && <small>as of {formatTime(byServers(of.loadedAt))}</small>}
    >
      <Loaded from={of} failed="The queue could not be loaded.">
        {({ summary, entries }) => {
          const { waiting, withClinician, booked, late, longestWaitingMinutes } = summary;
          const toArrive = booked === undefined && late === undefined ? '—' : (booked ?? 0) + (late ?? 0);
          const waits = entries
            .filter(({ stage }) => stage === 'waiting')
            .sort((a, b) => (b.waitingMinutes ?? 0) - (a.waitingMinutes ?? 0));
          return (
            <>
              <dl className="dov-queue">
                <Figure label="Waiting" value={waiting ?? '—'} />
                <Figure label="With clinician" value={withClinician ?? '—'} />
                <Figure label="To arrive" value={toArrive} />
                <Figure
                  label="Longest wait"
                  value={formatWaitMinutes(longestWaitingMinutes)}
                  late={isLong(longestWaitingMinutes)}
                />
              </dl>
              <Rows label="Waiting longest" rows={waits.slice(0, 3)}>
                {({ _id, patientName, mrn, providerName, isWalkIn, time, waitingMinutes, enrolmentId }) => (
                  <Row
                    key={_id}
                    title={patientName}
                    detail={[mrn, providerName, isWalkIn ? 'walk-in' : time && `booked ${time}`]
                      .filter(Boolean)
                      .join(' · ')}
                    onOpen={onOpen && enrolmentId ? () => onOpen(enrolmentId) : undefined}
                  >
                    <b className="dov-wait" data-late={isLong(waitingMinutes)}>
                      {formatWaitMinutes(waitingMinutes)}
                    </b>
                  </Row>
                )}
              </Rows>
            </>
          );
        }}
      </Loaded>
    </PageCard>
  );
}

interface FigureProps {
  label: string;
  value: number | string;
  late?: boolean;
}

const Figure = ({ label, value, late }: FigureProps) => (
  <div>
    <dd data-late={late}>{value}</dd>
    <dt>{label}</dt>
  </div>
);
