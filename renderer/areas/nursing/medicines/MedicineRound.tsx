import { Button } from '@mantine/core';
import { IconArrowRight } from '@tabler/icons-react';
import { useState } from 'react';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { EmptyState } from '#ui/feedback/EmptyState';
import { MarPanel } from './MarPanel';
import { RoundList } from './RoundList';
import { loadRound, loadStopPatient, type RoundStop } from './round';
import './medicine-round.css';

interface MedicineRoundProps {
  userId: string;
  /** Somebody who may lie in another nurse's bed. */
  patientId?: string;
  /** Shows the medicines of everybody in the facility. */
  onAll: () => void;
}

/** The nurse's patients at the left, the medicines of one of them at the right. */
export function MedicineRound({ userId, patientId, onAll }: MedicineRoundProps) {
  const [chosen, setChosen] = useState(patientId);
  const round = useLoaded({
    remember: 'nursing.round',
    choice: [userId],
    load: signal => loadRound(userId, signal),
    changes: ['nurse-ward-assignments', 'beds', 'admissions'],
  });
  const stops = round.data ?? [];
  const openId = chosen ?? stops[0]?.patient._id;
  const at = stops.findIndex(({ patient }) => patient._id === openId);
  const next = stops[at + 1];
  const open = async (id: string) => {
    if (id !== openId && (await mayLeave())) setChosen(id);
  };
  const panel = openId && (
    <OpenPatient
      key={openId}
      id={openId}
      stop={stops[at]}
      actions={
        at >= 0 &&
        next && (
          <Button
            variant="default"
            rightSection={<IconArrowRight size={16} />}
            onClick={() => open(next.patient._id)}
          >
            Next: {next.bed}
          </Button>
        )
      }
    />
  );
  if (openId && stops.length === 0) return panel;
  return (
    <Loaded
      from={round}
      failed="Your patients of this shift could not be loaded."
      empty={
        <EmptyState
          title="You have no patients in this shift"
          action={{ label: 'Show all patients with medicines', onClick: onAll }}
        />
      }
    >
      {() => (
        <div className="mr-columns">
          <RoundList stops={stops} openId={openId} onOpen={open} />
          {panel}
        </div>
      )}
    </Loaded>
  );
}

interface OpenPatientProps {
  id: string;
  stop: RoundStop | undefined;
  actions: React.ReactNode;
}

function OpenPatient({ id, stop, actions }: OpenPatientProps) {
  const patient = useLoaded({
    choice: [id],
    when: !stop,
    load: signal => loadStopPatient(id, {}, signal),
  });
  if (stop)
    return <MarPanel patient={stop.patient} place={`${stop.wardName}, ${stop.bed}`} actions={actions} />;
  return (
    <Loaded from={patient} failed="The patient could not be loaded.">
      {record => <MarPanel patient={record} />}
    </Loaded>
  );
}
