/*
 * Shows a patient's message preferences in a form, with the messages sent so far beneath it.
 * PatientMessagesDialog loads both separately and holds back the form until the preferences have
 * arrived. PreferencesForm then edits them through a draft, which validates with check, saves
 * through pharmacyService and closes the dialog when done. The list of messages has its own
 * loading and failure state, so trouble there does not keep the preferences from being edited.
 */
import { Select, SimpleGrid, Switch, Text, TextInput } from '@mantine/core';
import { idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { looksLikeEmail } from '#core/kit/words';
import { Loaded } from '#ui/data/Loaded';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { Row, Rows } from '#ui/page/Rows';
import { patientName } from '#ui/people/patientFacts';
import { type IdentifiedPatient, identityFacts } from '#ui/people/patientIdentity';
import type { PatientMessage, PatientNotificationPreferences } from '../services/patientMessageCalls';
import { pharmacyService } from '../services/pharmacyService';
import { NOTIFICATION_CHANNELS, NOTIFICATION_MESSAGE_STATUSES } from './notificationWords';

type Preferences = PatientNotificationPreferences;

/**
 * Asks for a contact only where a message could actually go out. With channel 'both' and refill
 * reminders on, phone and email are both needed; with 'none', or once the patient has opted out,
 * neither is.
 */
const check = ({ preferredChannel: channel, optedOut, ...form }: Preferences): Problems<Preferences> => {
  // One kind of message switched on is enough to need a contact; with both kinds off the fields
  // may stay empty.
  const isSent = !optedOut && (form.readyForCollectionEnabled || form.refillRemindersEnabled);
  const needs = (kind: string) => isSent && [kind, 'both'].includes(channel);
  return {
    ...(needs('sms') &&
      !form.contactPhone.trim() && { contactPhone: 'Enter a number, or choose another channel' }),
    ...(needs('email') &&
      !looksLikeEmail(form.contactEmail.trim()) && {
        contactEmail: 'Enter an address, or choose another channel',
      }),
  };
};

/** What became of a message; a suppressed one was not sent because the patient wants none. */
export const NotificationStatusBadge = ({ status }: { status: string }) => (
  <NOTIFICATION_MESSAGE_STATUSES.Badge
    of={status}
    title={status === 'suppressed' ? 'Patient opted out — not sent' : undefined}
  />
);

interface PatientMessagesDialogProps {
  patient: IdentifiedPatient & { _id?: string };
  onClose: () => void;
}

/** How a patient hears from the pharmacy, and what was sent so far. */
export function PatientMessagesDialog({ patient, onClose }: PatientMessagesDialogProps) {
  const patientId = idOf(patient);
  // Keyed by the patient's id, so another patient's preferences are asked for afresh.
  const preferences = useLoaded({
    choice: [patientId],
    load: signal => pharmacyService.getNotificationPreferences(patientId, signal),
    // What is being filled in must not change under the hand.
    every: 0,
  });
  // Requested here and not in the form, so the list is already on its way while the preferences
  // are still loading.
  const messages = useLoaded({
    choice: [patientId],
    load: signal => pharmacyService.getPatientMessages(patientId, signal),
  });
  // The form is mounted only with data in hand, because its draft takes these values as its
  // starting point.
  if (preferences.data)
    return (
      <PreferencesForm patient={patient} first={preferences.data} messages={messages} onClose={onClose} />
    );
  // Reached only without data, so Loaded has just waiting or failure to show and its child draws
  // nothing.
  return (
    <Dialog title="Messages to the patient" sub={patientName(patient)} onClose={onClose}>
      <Loaded from={preferences} failed="The patient's wishes could not be loaded.">
        {() => null}
      </Loaded>
    </Dialog>
  );
}

interface PreferencesFormProps extends PatientMessagesDialogProps {
  /**
   * The preferences as loaded, against which the draft starts; edits live in the draft and leave
   * these alone.
   */
  first: Preferences;
  messages: LoadedState<PatientMessage[]>;
}

function PreferencesForm({ patient, first, messages, onClose }: PreferencesFormProps) {
  const draft = useDraft({
    first,
    check,
    save: form => pharmacyService.saveNotificationPreferences(idOf(patient), form),
    meanwhile: {
      // Gives the draft a way to read the stored preferences again, and the parts below name the
      // fields in words a user knows. The refill switch and its lead days form one part, since the
      // number means little without the switch.
      read: () => pharmacyService.getNotificationPreferences(idOf(patient)),
      parts: [
        {
          label: 'Channel',
          fields: ['preferredChannel'],
          // Shows the channel's label, or the raw code when the list doesn't know it, so a value
          // from the server never turns into a blank.
          text: ({ preferredChannel }) =>
            NOTIFICATION_CHANNELS.find(({ value }) => value === preferredChannel)?.label ?? preferredChannel,
        },
        { label: 'No messages at all', fields: ['optedOut'] },
        { label: 'Told when it is ready', fields: ['readyForCollectionEnabled'] },
        { label: 'Reminded of refills', fields: ['refillRemindersEnabled', 'refillReminderLeadDays'] },
        { label: 'Phone', fields: ['contactPhone'] },
        { label: 'Email', fields: ['contactEmail'] },
      ],
    },
    done: `Saved for ${patientName(patient)}`,
    onDone: onClose,
  });
  const { values, field, tick } = draft;
  // Opting out disables the other fields but doesn't clear them, so switching it back brings the
  // earlier choices into use again. The opt-out switch itself stays usable, and the lead days also
  // need refill reminders to be on.
  const isOff = values.optedOut;
  return (
    <FormDialog
      title="Messages to the patient"
      sub={`${patientName(patient)} · ${identityFacts(patient).join(' · ')}`}
      draft={draft}
      submit="Save"
      onClose={onClose}
    >
      <Switch label="The patient wants no messages at all" mb="md" {...tick('optedOut')} />
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="md">
        <Select
          label="Channel"
          allowDeselect={false}
          disabled={isOff}
          data={NOTIFICATION_CHANNELS}
          {...field('preferredChannel')}
        />
        <NumberField
          label="Refill reminder"
          min={0}
          max={30}
          decimals={0}
          disabled={isOff || !values.refillRemindersEnabled}
          rightSection={<Text size="xs">days ahead</Text>}
          rightSectionWidth={84}
          {...field('refillReminderLeadDays')}
        />
        <TextInput label="Phone" disabled={isOff} {...field('contactPhone')} />
        <TextInput label="Email" type="email" disabled={isOff} {...field('contactEmail')} />
      </SimpleGrid>
      <Switch
        label="Tell when a prescription is ready for collection"
        mb="sm"
        disabled={isOff}
        {...tick('readyForCollectionEnabled')}
      />
      <Switch label="Remind of refills" mb="md" disabled={isOff} {...tick('refillRemindersEnabled')} />
      <Text fw={600} size="sm">
        Sent so far
      </Text>
      <Loaded from={messages} failed="The messages could not be loaded." empty="Nothing was sent yet">
        {sent => (
          <Rows label="Messages" rows={sent} pageSize={4}>
            {message => (
              <Row key={message.id} title={message.text} detail={formatDateTime(message.sentAt)}>
                <NotificationStatusBadge status={message.status} />
              </Row>
            )}
          </Rows>
        )}
      </Loaded>
    </FormDialog>
  );
}
