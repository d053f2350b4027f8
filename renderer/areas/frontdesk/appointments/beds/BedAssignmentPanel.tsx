/*
 * Lets the desk choose a ward and then a free bed for one appointment, and hands the choice to the
 * parent through `onAssign`; nothing is booked in here. The wards load at once, the beds only
 * after a ward is chosen, and the whole appointment only when the given one names no patient.
 * `assign` checks that all parts are there and passes on two views of the same choice: the
 * request, and the bed as the appointment is to show it. If it fails, the beds are loaded again.
 */
import { Button, Group, Select, Stack, Text, UnstyledButton } from '@mantine/core';
import { useState } from 'react';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { isFree } from '#areas/inpatient/shared/bedFacts';
import { WardGenderNote } from '#areas/inpatient/shared/WardGenderNote';
import { bedStatusLabel } from '#areas/inpatient/vocabulary';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { idOf } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { type Appointment, appointmentsService } from '../../services/appointmentsService';
import { whoseAppointment } from '../appointmentNames';

export interface BedRequest {
  patientId: string;
  bedId: string;
  /** Now, in UTC. */
  allocationDate: string;
}

/** The bed as the appointment shows it. */
export interface AssignedBed {
  bedId: string;
  bedNumber: string;
  wardId: string;
  wardName: string;
  allocatedAt: string;
}

interface BedAssignmentPanelProps {
  appointment: Appointment;
  /**
   * `assign` awaits this, so the parent has to let a failure reject; a swallowed one would look
   * like a bed that was given.
   */
  onAssign: (request: BedRequest, bed: AssignedBed) => Promise<unknown>;
  onCancel: () => void;
}

/** Gives the appointment's patient a bed. */
export function BedAssignmentPanel({ appointment, onAssign, onCancel }: BedAssignmentPanelProps) {
  // Only the ids are kept, with an empty text for nothing chosen; ward and bed are looked up in
  // the loaded lists each time.
  const [wardId, setWardId] = useState('');
  const [bedId, setBedId] = useState('');

  const known = appointment.patientId;
  // The appointment may come without a patient id, and then the full record is fetched for it.
  // With an id this request is left out.
  const full = useLoaded({
    choice: [idOf(appointment)],
    when: !known,
    load: signal => appointmentsService.getById(idOf(appointment), signal),
  });
  // Stays empty while the full record is loading or if it failed; `assign` tells the two apart by
  // `full.error`.
  const patientId = known || (full.data?.patientId ?? '');
  // Needed only for the note about ward and gender below; assigning does not wait for it.
  const patient = usePatientRecord(patientId);
  const wards = useLoaded({ load: signal => bedManagementService.getWards({}, signal), changes: ['wards'] });
  const beds = useLoaded({
    choice: [wardId],
    when: wardId !== '',
    load: signal => bedManagementService.getBedTiles(wardId, {}, signal),
    changes: ['beds'],
  });
  const ward = wards.data?.find(each => idOf(each) === wardId);
  const wardName = ward?.name ?? '';
  // Undefined when a reload no longer lists the chosen bed; `assign` then asks for a choice again
  // and sends nothing.
  const bed = beds.data?.find(each => idOf(each) === bedId);

  const assign = useAction(
    async () => {
      // The checks follow the order of the form, so the first message names the first thing to do.
      // The patient comes last, since nobody can choose that here.
      if (!wardId) throw new Error('Please select a ward.');
      if (!bed) throw new Error('Please select a bed from the grid below.');
      if (!patientId && full.error) {
        // Starts the failed load again without waiting for it, so the next click may find the
        // patient. Without this the panel would stay stuck until it is opened anew.
        void full.reload();
        throw new Error('The patient of this appointment could not be loaded. Please try again in a moment.');
      }
      if (!patientId) throw new Error('Patient data is still loading. Please wait a moment and try again.');
      // Taken once, so that the request and the appointment carry the same moment.
      const now = timeNow().toISOString();
      await onAssign(
        { patientId, bedId, allocationDate: now },
        { bedId, bedNumber: bed.bedNumber, wardId, wardName, allocatedAt: now },
      );
    },
    // Somebody else may have taken it.
    { reload: beds, done: false, failed: 'Failed to assign bed. Please try again.' },
  );

  return (
    <PageCard title={`Bed for ${whoseAppointment(appointment)}`} room="Bed">
      <Stack gap="md">
        <ActionError of={assign} mb={0} />
        <Loaded from={wards} failed="The wards could not be loaded." empty="This facility has no wards yet">
          {list => (
            <Select
              label="Ward"
              placeholder="Select Ward"
              maw={360}
              searchable
              allowDeselect={false}
              data={list.map(each => ({
                value: idOf(each),
                label: `${each.name}${
                  each.availableBeds === undefined ? '' : ` (${each.availableBeds} free)`
                }`,
              }))}
              value={wardId || null}
              onChange={next => {
                // A bed belongs to its ward, so another ward takes the chosen bed away, and the
                // old error with it.
                setWardId(next ?? '');
                setBedId('');
                assign.clearError();
              }}
            />
          )}
        </Loaded>
        <WardGenderNote ward={ward} patient={patient.data} />
        <Loaded
          from={beds}
          failed="The beds could not be loaded."
          empty="This ward has no beds"
          waiting={
            <Text size="sm" c="dimmed">
              Choose a ward to see its beds.
            </Text>
          }
        >
          {list => (
            // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be laid out as a grid
            <div className="ap-beds" role="group" aria-label="Beds">
              {list.map(each => (
                <UnstyledButton
                  key={idOf(each)}
                  className="ap-bed"
                  disabled={!isFree(each)}
                  aria-pressed={idOf(each) === bedId}
                  onClick={() => {
                    // An error about a missing or failed choice no longer fits once another bed is
                    // picked.
                    setBedId(idOf(each));
                    assign.clearError();
                  }}
                >
                  <b>{each.bedNumber || 'Bed'}</b>
                  <span>{each.patientName || bedStatusLabel(each.status)}</span>
                </UnstyledButton>
              ))}
            </div>
          )}
        </Loaded>
        <Group justify="flex-end" gap="xs">
          <Button variant="default" disabled={assign.busy} onClick={onCancel}>
            Cancel
          </Button>
          <Button loading={assign.busy} onClick={() => assign.run()}>
            Assign Bed
          </Button>
        </Group>
      </Stack>
    </PageCard>
  );
}
