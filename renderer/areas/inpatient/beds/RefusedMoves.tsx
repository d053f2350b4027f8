import { Alert } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useSyncExternalStore } from 'react';
import { getRefusedWrites, isOwnRefusal, watchRefusedWrites } from '#core/offline/refusedWrites';

/** Writes that give somebody a bed, or take them out of one. */
const MOVES = ['admissions', 'transfers', 'allocations', 'beds'];

/**
 * What was saved here without a connection and refused once it was sent: the beds show as the server has them, so
 * without this word somebody would seem to have moved back by themselves.
 */
export function RefusedMoves() {
  const refused = useSyncExternalStore(watchRefusedWrites, getRefusedWrites).filter(
    write => isOwnRefusal(write) && !write.isStillTried && MOVES.includes(write.collection),
  );
  if (refused.length === 0) return null;
  return (
    <Alert
      role="alert"
      color="critical"
      mb="md"
      icon={<IconAlertTriangle size={18} />}
      title="The server refused what was saved here earlier: nobody was moved"
    >
      <ul className="bw-refused">
        {refused.map(({ id, about, message }) => (
          <li key={id}>
            <b>{[about.person, about.number].filter(Boolean).join(' · ') || 'A bed'}</b>
            {about.action && `, ${about.action}`}: {message || 'no reason was given.'}
          </li>
        ))}
      </ul>
      Decide about each under “not saved” at the top.
    </Alert>
  );
}
