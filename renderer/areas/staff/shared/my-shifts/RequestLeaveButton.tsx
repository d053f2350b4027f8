/*
 * Opens the leave dialog once the types of leave, asked for as soon as the button appears, are no
 * longer loading, and leaves sick leave out where withSick is false.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { rosterService } from '../../services/rosterService';
import { USUAL_LEAVE } from './leaveRules';
import { RequestLeaveDialog } from './RequestLeaveDialog';

interface RequestLeaveButtonProps {
  /** Whoever reports an illness elsewhere is not asked for it here. */
  withSick?: boolean;
  onDone: () => Promise<void>;
}

export function RequestLeaveButton({ withSick = true, onDone }: RequestLeaveButtonProps) {
  const [isAsking, setAsking] = useState(false);
  const types = useLoaded({ load: rosterService.getLeaveTypes });
  // An empty list gives way to USUAL_LEAVE just as a failed load without data does, since the
  // dialog takes its first choice from these types.
  const known = types.data?.length ? types.data : USUAL_LEAVE;
  return (
    <>
      <Button size="xs" variant="default" loading={isAsking && types.loading} onClick={() => setAsking(true)}>
        Request leave
      </Button>
      {isAsking && !types.loading && (
        <RequestLeaveDialog
          types={known.filter(({ code }) => withSick || code !== 'sick')}
          onDone={onDone}
          onClose={() => setAsking(false)}
        />
      )}
    </>
  );
}
