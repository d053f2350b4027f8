/*
 * Shows the cots of one newborn ward with the baby's own cot marked, and below them the nurse and
 * doctor who care for the baby. The capacity names the wards for the tabs, and the ward in view
 * decides which cots are loaded. The cot list scrolls to the own cot when it appears and marks it
 * as pulsing for a short while. The care team loads its own staff lists and saves both people in
 * one call, independent of the ward in view.
 */
import { Alert, Button, Select, SimpleGrid, Text } from '@mantine/core';
import { useEffect, useRef, useState } from 'react';
import { registryService } from '#areas/registries/services/registryService';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { ViewTabs } from '#ui/page/ViewTabs';
import { identityFacts } from '#ui/people/patientIdentity';
import { type Bed, bedManagementService } from '../services/bedManagementService';
import type { NicuAdmission } from '../services/nicuAdmission';
import { cotText, cotTitle, isCotOf } from './nicuPlaces';
import { fetchActiveStaffByRole, staffChoices, withPresent } from './nicuStaff';
import './nicu.css';

interface NicuCotMapDialogProps {
  admission: NicuAdmission;
  babyName?: string;
  onClose: () => void;
  /** The care team was changed. */
  onChanged?: () => void;
  /**
   * The button for this appears only when the admission also has a bed.
   */
  onOpenInBedsAndWards?: () => void;
  /**
   * Left out means allowed. When false, both selects are disabled and a note takes the place of
   * the save button.
   */
  canEditTeam?: boolean;
}

/**
 * After these 3.2 seconds only the pulsing mark is dropped; `aria-current` goes on marking the own
 * cot.
 */
const PULSE_MS = 3_200;

/** Where a baby lies in the newborn unit, and who cares for them. */
export function NicuCotMapDialog(props: NicuCotMapDialogProps) {
  const { admission, babyName, onClose, onOpenInBedsAndWards } = props;
  const capacity = useLoaded({ load: registryService.getNicuCapacity });
  const wards = capacity.data?.wards ?? [];
  const [picked, pick] = useState('');
  // A tab the user picked wins, then the baby's own ward, then the first ward. `||` is needed
  // because an empty string means no ward here. For a baby without a ward and wards A and B, this
  // is empty until the capacity arrives, then A, and B once that tab is picked.
  const wardId = picked || admission.wardId || (wards[0]?.id ?? '');
  // Where the admission names its ward, the cots needn't wait for the capacity. With no ward known
  // there is nothing to ask for, so `when` holds the request back.
  const cots = useLoaded({
    choice: [wardId],
    when: wardId !== '',
    load: signal => bedManagementService.getBedTiles(wardId, undefined, signal),
    changes: ['beds'],
  });
  return (
    <Dialog
      title={babyName || 'Baby'}
      sub={[...identityFacts(admission.patient), cotTitle(admission, capacity.data)].join(' · ')}
      size={760}
      onClose={onClose}
      foot={
        <>
          {onOpenInBedsAndWards && admission.bedId && (
            <Button variant="default" onClick={onOpenInBedsAndWards}>
              Open in Beds & Wards
            </Button>
          )}
          <Button onClick={onClose} data-autofocus>
            Close
          </Button>
        </>
      }
    >
      {wards.length > 1 && (
        <ViewTabs
          label="NICU wards"
          value={wardId}
          onChange={pick}
          options={wards.map(ward => ({
            value: ward.id,
            label: `${ward.name} ${ward.occupiedBeds ?? 0}/${ward.totalBeds ?? 0}`,
          }))}
        />
      )}
      <Loaded
        from={cots}
        failed="Could not load the cots."
        empty="This ward has no cots yet"
        waiting={<Text size="sm">There is no NICU ward to show.</Text>}
      >
        {rows => <Cots cots={rows} admission={admission} />}
      </Loaded>
      <Below of={[cots]}>
        <CareTeam {...props} />
      </Below>
    </Dialog>
  );
}

function Cots({ cots, admission }: { cots: readonly Bed[]; admission: NicuAdmission }) {
  // Stays null when none of the cots shown is the baby's, and scrolling is then skipped.
  const own = useRef<HTMLLIElement>(null);
  const [isPulsing, setPulsing] = useState(true);
  // Runs once per mount, when the rows are already drawn and the ref is set. With the cots as a
  // dependency, a refreshed list would scroll the reader back to the own cot. Clearing the timer
  // keeps it from setting state after the list is gone.
  useEffect(() => {
    own.current?.scrollIntoView({ block: 'center', behavior: 'smooth' });
    const end = setTimeout(() => setPulsing(false), PULSE_MS);
    return () => clearTimeout(end);
  }, []);
  return (
    <ul className="nicu-cots" aria-label="Cots">
      {cots.map(cot => {
        const isOwn = isCotOf(cot, admission);
        return (
          <li
            key={cot.id}
            ref={isOwn ? own : undefined}
            aria-current={isOwn || undefined}
            data-pulsing={(isOwn && isPulsing) || undefined}
            data-free={cot.status === 'available' || undefined}
          >
            <b>{cot.bedNumber}</b>
            <span>{cotText(cot)}</span>
          </li>
        );
      })}
    </ul>
  );
}

function CareTeam({ admission, onChanged, canEditTeam = true }: NicuCotMapDialogProps) {
  // Both roles are asked for at the same time and joined into one list, nurses first, before the
  // choices are made. If either request fails the whole list fails, so a half list is not offered
  // as if it were complete.
  const nurses = useLoaded({
    load: async signal =>
      staffChoices(
        (await Promise.all(['Nurse', 'Head Nurse'].map(role => fetchActiveStaffByRole(role, signal)))).flat(),
      ),
  });
  const doctors = useLoaded({
    load: async signal => staffChoices(await fetchActiveStaffByRole('Doctor', signal)),
  });
  // What the server is known to hold, against which `team` below is compared. Both are filled from
  // the admission on mount only, so a newer admission passed in later doesn't overwrite a choice
  // under way.
  const [saved, setSaved] = useState({
    nurse: admission.primaryNurseId,
    doctor: admission.attendingNeonatologistId,
  });
  const [team, setTeam] = useState(saved);
  // Both posts are sent each time, and an empty one goes as null. With nurse "n1" kept and the
  // doctor cleared, the call gets "n1" and null.
  const save = useAction(
    () =>
      registryService.assignNicuStaff(admission._id, {
        primaryNurseId: team.nurse || null,
        attendingNeonatologistId: team.doctor || null,
      }),
    {
      done: 'Care team saved.',
      failed: 'Could not save the care team.',
      // The selects are disabled while saving, so `team` is still what was sent. Taking it over as
      // saved makes `isChanged` false and disables the button again.
      onDone: () => {
        setSaved(team);
        onChanged?.();
      },
    },
  );
  // Choosing the saved person again counts as unchanged, so there is nothing to save then.
  const isChanged = team.nurse !== saved.nurse || team.doctor !== saved.doctor;
  // The message of a failed save belongs to the earlier choice, so it is cleared as soon as
  // another is made.
  const choose = (changes: Partial<typeof team>) => {
    save.clearError();
    setTeam({ ...team, ...changes });
  };
  // Shown only when there is no list at all. A failed reload that leaves the older list in place
  // gives no hint.
  const hint = ({ error, data }: { error: unknown; data: unknown }) =>
    error && !data ? 'The list could not be loaded' : undefined;
  return (
    <section aria-label="Care team" className="nicu-team">
      <ActionError of={save} />
      <SimpleGrid cols={2}>
        <Select
          label="NICU nurse"
          clearable
          data={withPresent(nurses.data ?? [], team.nurse)}
          value={team.nurse}
          onChange={nurse => choose({ nurse: nurse ?? '' })}
          disabled={!canEditTeam || save.busy}
          description={hint(nurses)}
          searchable
        />
        <Select
          label="Neonatologist"
          clearable
          data={withPresent(doctors.data ?? [], team.doctor)}
          value={team.doctor}
          onChange={doctor => choose({ doctor: doctor ?? '' })}
          disabled={!canEditTeam || save.busy}
          description={hint(doctors)}
          searchable
        />
      </SimpleGrid>
      {canEditTeam ? (
        <Button
          mt="sm"
          variant="default"
          disabled={!isChanged}
          loading={save.busy}
          onClick={() => save.run()}
        >
          Save care team
        </Button>
      ) : (
        <Alert color="info" mt="sm">
          Only this baby's own nurse or the Head Nurse can change the care team.
        </Alert>
      )}
    </section>
  );
}
