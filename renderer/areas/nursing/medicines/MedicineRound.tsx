import { Button } from '@mantine/core';
import { IconArrowRight } from '@tabler/icons-react';
import { type ReactNode, useMemo, useState } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { EmptyState } from '#ui/feedback/EmptyState';
import { useMyPatients } from '../shared/useMyPatients';
import { MarPanel } from './MarPanel';
import { RoundList } from './RoundList';
import { isIdentified, loadStopPatient, type RoundStop, stopsOf } from './round';
import './medicine-round.css';

interface MedicineRoundProps {
  user: StoredSessionUser;
  /** Somebody who may lie in another nurse's bed. */
  patientId?: string;
  /** Shows the medicines of everybody in the facility. */
  onAll: () => void;
}

/** The nurse's patients at the left, the medicines of one of them at the right. */
export function MedicineRound({ user, patientId, onAll }: MedicineRoundProps) {
  const [chosen, setChosen] = useState(patientId);
  const mine = useMyPatients(user);
  const beds = mine.data?.rosterBeds;
  const stops = useMemo(() => stopsOf(beds ?? []), [beds]);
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
      from={mine}
      failed="Your patients of this shift could not be loaded."
      isEmpty={({ roster }) => roster !== null && stops.length === 0}
      empty={
        <EmptyState
          title="You have no patients in this shift"
          action={{ label: 'Show all patients with medicines', onClick: onAll }}
        />
      }
    >
      {({ active }) =>
        stops.length === 0 ? (
          <LoadFailed
            error={active?.failed}
            what="Your patients of this shift could not be loaded."
            onRetry={mine.reload}
          />
        ) : (
          <div className="mr-columns">
            <RoundList stops={stops} openId={openId} onOpen={open} />
            {panel}
          </div>
        )
      }
    </Loaded>
  );
}

interface OpenPatientProps {
  id: string;
  stop: RoundStop | undefined;
  actions: ReactNode;
}

function OpenPatient({ id, stop, actions }: OpenPatientProps) {
  const record = useLoaded({
    choice: [id],
    load: signal => loadStopPatient(id, stop?.patient, signal),
    changes: ['patients'],
  });
  const patient = record.data ?? (stop && isIdentified(stop.patient) ? stop.patient : undefined);
  if (!patient) return <SkeletonRows />;
  return <MarPanel patient={patient} place={stop && `${stop.wardName}, ${stop.bed}`} actions={actions} />;
}
