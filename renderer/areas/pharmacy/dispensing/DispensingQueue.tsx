/*
 * Frames the waiting prescriptions for both the list and the bench. The hooks for dispensing,
 * queue steps and prescription decisions are called here and handed to whichever view is open,
 * while their errors and dialogs are rendered around it. Switching between the two therefore keeps
 * a step under way, its messages and the chosen row.
 */
import { Alert, Select } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { ActionError, ActionErrors } from '#ui/data/ActionError';
import { SearchBox } from '#ui/page/Toolbar';
import { usePrescriptionActions } from '../prescriptions/usePrescriptionActions';
import { Bench } from './Bench';
import { QueueList } from './QueueList';
import { useDispense } from './useDispense';
import type { QueueState } from './useDispensingQueue';
import { useQueueSteps } from './useQueueSteps';

interface DispensingQueueProps {
  state: QueueState;
  view: 'list' | 'bench';
  user: StoredSessionUser;
  onBench: () => void;
}

/** Prescriptions waiting to be dispensed: as a list, or one after the other with the shelf beside them. */
export function DispensingQueue({ state, view, user, onBench }: DispensingQueueProps) {
  // Lives above both views, so a row chosen in the list is still known when the bench takes over.
  // An empty id means that none was chosen.
  const [openId, open] = useState('');
  // `isWhole` tells whether `rows` can stand for the complete queue. A search, or even one
  // prescription missing from what was loaded, makes it false.
  const dispensing = useDispense({
    user,
    queue: state.queue,
    rows: state.rows,
    recalls: state.recalls,
    isWhole: !state.isSearching && state.missing === 0,
  });
  const steps = useQueueSteps(state.queue);
  const decisions = usePrescriptionActions({ reload: [state.queue], rows: state.rows });
  const isBench = view === 'bench';
  // Built once for either view; the bench only gets smaller sizes. Spreading `state.department`
  // and `state.priority` ties the fields to the shared queue state, so a filter survives the
  // change of view.
  const filters = (
    <>
      <SearchBox {...state.search} placeholder="Patient or prescription" width={isBench ? 252 : undefined} />
      <Select
        size={isBench ? 'xs' : undefined}
        w={isBench ? 136 : 170}
        aria-label="Department"
        placeholder="All Departments"
        clearable
        data={state.departments}
        {...state.department}
      />
      <Select
        size={isBench ? 'xs' : undefined}
        w={isBench ? 108 : 140}
        aria-label="Priority"
        placeholder="All Priority"
        clearable
        data={[
          { value: 'urgent', label: 'Urgent' },
          { value: 'routine', label: 'Routine' },
        ]}
        {...state.priority}
      />
    </>
  );
  // The same bundle goes to both views, so each works on the same hook results and not on its own
  // copies.
  const parts = { state, user, dispensing, steps, decisions, filters };
  return (
    <div className={isBench ? 'dq-screen' : 'dq-list'}>
      {state.areRecallsUnknown && (
        <Alert role="alert" color="yellow" mb="sm">
          The open recalls could not be loaded: recalled stock is not marked here.
        </Alert>
      )}
      {state.missing > 0 && (
        <Alert role="alert" color="yellow" mb="sm">
          {counted(state.missing, 'more prescription waits', 'more prescriptions wait')} than are shown here.
          Search for them, or choose a department.
        </Alert>
      )}
      {decisions.notices}
      <ActionErrors of={steps.errors} />
      <ActionError of={dispensing.problem} />
      <ActionError of={dispensing.recordWitness} />
      {isBench ? (
        <Bench {...parts} openId={openId} onOpen={open} />
      ) : (
        <QueueList
          {...parts}
          onOpen={row => {
            open(row.id);
            onBench();
          }}
        />
      )}
      {dispensing.dialogs}
      {steps.dialog}
      {decisions.dialogs}
    </div>
  );
}
