/*
 * Draws the live board of operating theatres: a row of figures, one column per theatre grouped by
 * section, and two dialogs on top. useBoard supplies the data and the state of the live channel;
 * boardFigures and bySection turn the same list of theatres into the numbers and the groups. A
 * click in a column puts a booking into local state, which mounts the case record, while the
 * emergency button mounts its own form. Both dialogs report changes by calling board.reload, so
 * the columns and the figures are renewed together.
 */
import { Alert, Button, Skeleton } from '@mantine/core';
import { type CSSProperties, useCallback, useState } from 'react';
import { usePermissions } from '#core/access/accessHooks';
import { LiveSign } from '#ui/data/LiveSign';
import { Loaded } from '#ui/data/Loaded';
import { useMinute } from '#ui/data/useMinute';
import { EmptyState } from '#ui/feedback/EmptyState';
import type { ScreenProps } from '#ui/shell/screen';
import type { TheatreBooking } from '../services/theatreBooking';
import { TheatreCaseRecord } from '../shared/theatreDialogs';
import { boardFigures, bySection } from './boardRules';
import { EmergencyCaseModal } from './EmergencyCaseModal';
import { TheatreColumn } from './TheatreColumn';
import { useBoard } from './useBoard';
import './board.css';

/**
 * Each first entry must be a key that boardFigures returns, because the header looks the number up
 * by it; the order here is the order on the screen. With "as const" a misspelt key fails type
 * checking.
 */
const FIGURES = [
  ['theatres', 'Theatres'],
  ['inProgress', 'In Progress'],
  ['available', 'Available'],
  ['closed', 'Closed'],
  ['cases', "Today's Cases"],
] as const;

/** All theatres at a glance: what runs, what comes, and what keeps somebody waiting. */
export function TheatreControlTower({ onNavigate }: Pick<ScreenProps, 'onNavigate'>) {
  const { board, live } = useBoard();
  // One reading in milliseconds goes to all columns, so that they measure against the same moment.
  const now = useMinute().getTime();
  const canManage = usePermissions().has('procedure', 'update');
  // Holds the booking as it was when clicked. A reload of the board does not replace this object;
  // the record also gets its id.
  const [opened, setOpened] = useState<TheatreBooking>();
  const [isEmergency, setEmergency] = useState(false);
  // Keeps one identity across renders, so a new minute does not hand the columns a new handler.
  // The empty list is enough because setOpened never changes.
  const open = useCallback((booking: TheatreBooking) => setOpened(booking), []);
  // Undefined until a first answer is there, which is different from an empty list: undefined
  // still draws the labels with skeletons, or with a dash after an error, while an empty list
  // hides the figures. A count of 0 is shown as 0, since only a missing number falls through to
  // the placeholder.
  const theatres = board.data?.theatres;
  const figures = theatres && boardFigures(theatres);
  return (
    <>
      <div className="td-head">
        <div>
          <h2>
            Theatre Control Tower{' '}
            <LiveSign of={live} live="Live updates active" deaf="Live updates disconnected — polling" />
          </h2>
          <p>Live status, today's ordered case list per theatre, and blockers.</p>
        </div>
        <dl>
          {/* They have their room before they come: the button beside them stays where it is. */}
          {theatres?.length !== 0 &&
            FIGURES.map(([name, label]) => (
              <div key={name}>
                <dt>{label}</dt>
                <dd>{figures?.[name] ?? (board.error ? '—' : <Skeleton height={14} width={24} my={4} />)}</dd>
              </div>
            ))}
        </dl>
        {canManage && (
          <Button color="red" onClick={() => setEmergency(true)}>
            + Emergency Case
          </Button>
        )}
      </div>
      <Loaded
        from={board}
        failed="Failed to load OT status board."
        isEmpty={data => data.theatres.length === 0}
        empty={
          <EmptyState
            size="small"
            title="No Operating Theatres Configured"
            description="Add operating theatres under the Theatres tab to see live status here."
          />
        }
      >
        {data => (
          <>
            {data.allTheatresOccupied && (
              <Alert color="yellow" mb="sm">
                All operating theatres are currently occupied — an emergency case will be slotted into the
                soonest-free theatre.
              </Alert>
            )}
            <div className="td-day">
              {bySection(data.theatres).map(([name, own]) => (
                <section key={name} style={{ '--theatres': own.length } as CSSProperties} aria-label={name}>
                  <h2>{name}</h2>
                  <div>
                    {own.map(theatre => (
                      <TheatreColumn key={theatre.theatreId} theatre={theatre} now={now} onOpen={open} />
                    ))}
                  </div>
                </section>
              ))}
            </div>
          </>
        )}
      </Loaded>
      {opened && (
        <TheatreCaseRecord
          bookingId={opened._id}
          booking={opened}
          canManage={canManage}
          onNavigate={onNavigate}
          onClose={() => setOpened(undefined)}
          onChanged={() => void board.reload()}
        />
      )}
      {isEmergency && (
        <EmergencyCaseModal onClose={() => setEmergency(false)} onBooked={() => void board.reload()} />
      )}
    </>
  );
}
