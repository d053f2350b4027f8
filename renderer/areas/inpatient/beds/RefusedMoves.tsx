import { Alert } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useSyncExternalStore } from 'react';
import {
  getRefusedWrites,
  isOwnRefusal,
  type RefusedWrite,
  watchRefusedWrites,
} from '#core/offline/refusedWrites';

/** Writes that give somebody a bed, or take them out of one. */
const MOVES = ['admissions', 'transfers', 'allocations'];

/**
 * What was saved here without a connection and refused once it was sent: the beds show as the server has them, so
 * without this word somebody would seem to have moved back by themselves.
 */
export function RefusedMoves() {
  const refused = useSyncExternalStore(watchRefusedWrites, getRefusedWrites).filter(
    write => isOwnRefusal(write) && !write.isStillTried,
  );
  return (
    <>
      <Refused
        what="The server refused what was saved here earlier: nobody was moved"
        writes={refused.filter(({ collection }) => MOVES.includes(collection))}
      />
      <Refused
        what="The server refused what was saved here earlier about a bed"
        writes={refused.filter(({ collection }) => collection === 'beds')}
      />
    </>
  );
}

function Refused({ what, writes }: { what: string; writes: readonly RefusedWrite[] }) {
  if (writes.length === 0) return null;
  return (
    <Alert role="alert" color="critical" mb="md" icon={<IconAlertTriangle size={18} />} title={what}>
      <ul className="bw-refused">
        {writes.map(({ id, about, message }) => (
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
