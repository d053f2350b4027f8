/*
 * Collects a theatre booking in a dialog and sends it to the theatres service. The form's values
 * live in one draft, whose date stays undefined until somebody chooses a day. Checking, saving and
 * the date box all pass the values through `whole`, which fills in today by the facility's clock,
 * so the day shown is also the day checked and sent. The part for a post-operative bed is drawn
 * only while the case is marked as major.
 */
import { Alert, Checkbox, Select, SimpleGrid, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { facilityNow, wallTimeOf } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { PatientSearch } from '#ui/inputs/PatientSearch';
import { StaffSearch } from '#ui/inputs/StaffSearch';
import { TimeInput } from '#ui/inputs/TimeInput';
import { PostOpBed } from '../case/PostOpBed';
import { operatingTheatresService } from '../services/operatingTheatresService';
import { ChosenPatient } from '../shared/ChosenPatient';
import { SideQuestion } from '../shared/Operation';
import { useActiveTheatres } from '../shared/useActiveTheatres';
import { BOOKING_URGENCIES } from '../vocabulary';
import { caseBody, checkCase, emptyCase } from './scheduleRules';

/** It stands at today until somebody has typed another day. */
type Typed = Omit<ReturnType<typeof emptyCase>, 'date'> & { date?: string };

/** Books an operation into a theatre, with a bed for afterwards where one is needed. */
export function ScheduleCaseModal({ onClose }: { onClose: () => void }) {
  // Supplies the choices for the theatre box and also tells why there may be none: `loading`
  // changes its placeholder, `isAway` brings up the warning.
  const theatres = useActiveTheatres();
  const zone = useRosterZone();
  // The function itself is handed to `useState`, so later renders keep the moment of the first
  // one. A dialog left open past midnight keeps the day it was opened on as its default.
  const [openedAt] = useState(serverNow);
  // The hospital's clock may be known only after the dialog has opened.
  const today = wallTimeOf(openedAt, zone)?.day ?? '';
  // Only an undefined date is replaced. If today is the 4th, undefined becomes the 4th, a typed
  // 9th stays the 9th, and an emptied date stays empty rather than jumping back to today.
  const whole = ({ date = today, ...form }: Typed) => ({ ...form, date });
  // `emptyCase` is given today, but its date is taken out again. A day stored here would be frozen
  // at what was known on opening, perhaps before the zone arrived; left undefined, it follows
  // `today`. That is also why the date box sets its `value` after spreading the draft's field.
  const first: Typed = { ...emptyCase(today), date: undefined };
  const draft = useDraft({
    first,
    // The second argument is the facility's present day, read anew at each check, so after
    // midnight it can differ from the `today` that fills the date.
    check: form => checkCase(whole(form), facilityNow(zone).day),
    // The zone goes along because day and time are entered by the hospital's clock, which need not
    // be that of the computer in use.
    save: form => operatingTheatresService.createBooking(caseBody(whole(form), zone)),
    done: 'Theatre booking created.',
    failed: 'Failed to create booking.',
    onDone: onClose,
  });
  const { patient, isMajorCase, place } = draft.values;
  return (
    <FormDialog title="Schedule Case" size={720} draft={draft} submit="Schedule Case" onClose={onClose}>
      {theatres.isAway && (
        <Alert color="yellow" mb="md">
          Theatres unavailable offline. A theatre can only be booked with a connection.
        </Alert>
      )}
      <PatientSearch
        label="Patient"
        placeholder="Search patients…"
        required
        mb="md"
        {...draft.field('patient')}
      />
      <ChosenPatient patient={patient} />
      <SimpleGrid cols={2} spacing="sm" mb="md">
        <TextInput
          label="Procedure Name"
          required
          placeholder="e.g. Laparoscopic cholecystectomy, left"
          {...draft.field('procedure')}
        />
        <StaffSearch
          label="Surgeon"
          placeholder="Search surgeons…"
          staffRole="Doctor"
          {...draft.field('surgeon')}
        />
        <Select
          label="Theatre"
          required
          placeholder={theatres.loading ? 'Loading…' : 'Choose a theatre'}
          data={theatres.options}
          {...draft.field('theatreId')}
        />
        <Select
          label="Urgency"
          data={BOOKING_URGENCIES.options}
          allowDeselect={false}
          {...draft.field('urgency')}
        />
      </SimpleGrid>
      <SimpleGrid cols={3} spacing="sm" mb="md">
        <DateInput
          label="Date"
          withAsterisk
          max=""
          {...draft.field('date')}
          value={whole(draft.values).date}
        />
        <TimeInput label="Time" clock="hospital" withAsterisk {...draft.field('time')} />
        <NumberField label="Duration (min)" min={1} decimals={0} {...draft.field('duration')} />
      </SimpleGrid>
      <Checkbox label="Consent obtained" mb="sm" {...draft.tick('consentObtained')} />
      <Checkbox label="Major case (requires post-op bed)" mb="md" {...draft.tick('isMajorCase')} />
      {isMajorCase && (
        <PostOpBed
          patient={patient ?? undefined}
          value={place}
          onChange={value => draft.change({ place: value })}
          error={draft.field('place').error as string | undefined}
        />
      )}
      <Textarea
        label="Pre-operative note"
        placeholder="Why this surgery is needed, the patient's current condition, relevant history…"
        description="Clinical justification — flows into the indications on the operative report."
        rows={3}
        mb="md"
        {...draft.field('preOpNote')}
      />
      <SideQuestion of={draft.values.procedure} text={`${draft.values.preOpNote} ${draft.values.notes}`} />
      <Textarea label="Notes" placeholder="Additional notes…" rows={2} mb="md" {...draft.field('notes')} />
    </FormDialog>
  );
}
