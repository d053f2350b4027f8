import { Alert, Button } from '@mantine/core';
import { IconArrowRight } from '@tabler/icons-react';
import { type ReactNode, useMemo, useState } from 'react';
import { idOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { EmptyState } from '#ui/feedback/EmptyState';
import { loadActiveShift } from '../services/activeShift';
import { formerShift, getCurrentShift } from '../services/shifts';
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

/**
 * Whoever she had in the shift before, for when nobody says who is hers now: the line may be lost just as one shift
 * follows another, and the medicines of these patients lie on this device.
 */
function useFormerRound(user: StoredSessionUser, isAsked: boolean) {
  const current = getCurrentShift();
  return useLoaded({
    remember: 'nursing.formerRound',
    choice: [idOf(user), current],
    when: isAsked,
    load: async signal => {
      const { beds, shiftType, failed } = await loadActiveShift(idOf(user), formerShift(current), signal);
      if (failed) throw failed;
      return { shiftType, stops: stopsOf(beds) };
    },
  });
}

/** The nurse's patients at the left, the medicines of one of them at the right. */
export function MedicineRound({ user, patientId, onAll }: MedicineRoundProps) {
  const [chosen, setChosen] = useState(patientId);
  const mine = useMyPatients(user);
  const beds = mine.data?.rosterBeds;
  const own = useMemo(() => stopsOf(beds ?? []), [beds]);
  const isUnknown = own.length === 0 && (mine.data ? mine.data.roster === null : Boolean(mine.error));
  const former = useFormerRound(user, isUnknown);
  const stops = own.length > 0 ? own : (former.data?.stops ?? []);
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
  const round = (
    <div className="mr-columns">
      <RoundList stops={stops} openId={openId} onOpen={open} />
      {panel}
    </div>
  );
  if (isUnknown && former.data && stops.length > 0)
    return (
      <>
        <Alert role="status" color="warning" mb="md" p="xs">
          Who is in your beds now could not be looked up. These are your patients of the{' '}
          {former.data.shiftType} shift.{' '}
          <Button variant="subtle" size="compact-xs" onClick={mine.reload} loading={mine.refreshing}>
            Try again
          </Button>
        </Alert>
        {round}
      </>
    );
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
          round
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
