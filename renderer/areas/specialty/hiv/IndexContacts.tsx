/*
 * Shows the contacts on a client's record and opens dialogs to add, update or remove one. The list
 * renders one card per contact from client.patient, and the card keeps track of which of its own
 * dialogs is open. Adding and updating both go through saveHivContact, with or without a contact
 * id, while removal voids the contact with a reason. No copy of the contacts is kept here, so what
 * is shown after a write depends on the client handed down being refreshed.
 */
import { Button, Group, Select, Stack, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { counted } from '#core/display/counts';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { YesNoChoice } from '#ui/clinical/SegmentChoice';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { PageCard } from '#ui/page/PageCard';
import { saying } from '../services/clinicAnswers';
import type { IndexContact } from '../services/hivRecords';
import { type HivClient, labelIn } from './hivContext';
import { CONTACT_RESULT_TONES } from './hivWords';

/** Whom a client has named, so that each can be told and offered a test. Nobody hears by whom they were named. */
export function IndexContactsList({ client }: { client: HivClient }) {
  const { patient, canEdit } = client;
  // The form is mounted only while this is true, so closing it drops its component state.
  const [isAdding, setIsAdding] = useState(false);
  const { contacts } = patient;
  // Counts contacts, not events: one who is both tested and linked counts once, and one who is
  // linked but not marked tested still counts. With one tested, one tested and linked, and one
  // neither, this is 2 of 3.
  const reached = contacts.filter(({ tested, linkedEnrolmentId }) => tested || linkedEnrolmentId).length;
  return (
    <Stack gap="md" align="stretch">
      <Group justify="space-between">
        <Text size="sm">
          {contacts.length > 0
            ? `${counted(contacts.length, 'contact')} elicited · ${reached} tested or linked.`
            : 'No contacts elicited yet. Ask the client who they can reach — partners, spouse, children — and offer each a test.'}
        </Text>
        {canEdit && (
          <Button variant="light" onClick={() => setIsAdding(true)}>
            Elicit a contact
          </Button>
        )}
      </Group>
      {contacts.length > 0 && (
        <Text size="sm" c="dimmed">
          A contact is never told who named them.
        </Text>
      )}
      {contacts.map(contact => (
        <IndexContactCard key={contact._id} client={client} contact={contact} />
      ))}
      {isAdding && <ElicitContact client={client} onClose={() => setIsAdding(false)} />}
    </Stack>
  );
}

/**
 * Creates a contact with name, relationship and phone only. Notification, test and result start
 * out negative or null and are filled in later through UpdateContact.
 */
function ElicitContact({ client, onClose }: { client: HivClient; onClose: () => void }) {
  const { departmentId, enrolmentId, catalogue, writes } = client;
  const draft = useDraft({
    first: { name: '', relationship: '', phone: '' },
    // A name of spaces trims to an empty string and yields an entry for name. Otherwise false is
    // spread, which adds nothing and leaves an empty object.
    check: ({ name }) => ({ ...(!name.trim() && { name: "The contact's name" }) }),
    // The undefined stands where UpdateContact passes the contact's id, as a new contact has none
    // yet. Optional answers left empty go out as null, so a phone of two spaces becomes null, not
    // an empty string.
    save: ({ name, relationship, phone }) =>
      saying(
        departmentWorkspaceService.saveHivContact(departmentId, enrolmentId, undefined, {
          name: name.trim(),
          relationship: relationship || null,
          phone: phone.trim() || null,
          notified: false,
          notifiedDate: null,
          tested: false,
          testedDate: null,
          result: null,
        }),
      ),
    ...writes.after(onClose),
  });
  return (
    <FormDialog title="Elicit a contact" draft={draft} submit="Add contact" onClose={onClose}>
      <TextInput label="Contact's name" maxLength={150} mb="sm" {...draft.field('name')} />
      <Group grow align="start" mb="md">
        <Select
          label="Relationship"
          placeholder="—"
          clearable
          data={catalogue.indexContact.relationships}
          {...draft.field('relationship')}
        />
        <TextInput label="Phone" maxLength={40} {...draft.field('phone')} />
      </Group>
    </FormDialog>
  );
}

interface CardProps {
  client: HivClient;
  contact: IndexContact;
}

/**
 * The date counts only when the step is done: true with no date gives "yes", and false gives "not
 * yet" even if a date is present.
 */
const doneText = (isDone: boolean, date: string) =>
  isDone ? `yes${date ? ` (${formatDay(date)})` : ''}` : 'not yet';

/**
 * Removal asks for a reason and passes it to voidHivContact with the contact's id. Its dialog gets
 * only the reload from writes.after, called without a callback, because closing is handled by its
 * own onClose.
 */
export function IndexContactCard({ client, contact }: CardProps) {
  const { departmentId, enrolmentId, catalogue, canEdit, writes } = client;
  // One value for both dialogs, so they can't be open together; undefined means neither is.
  const [open, setOpen] = useState<'update' | 'remove'>();
  const close = () => setOpen(undefined);
  // The result tag needs both tested and result, so a stored result stays hidden while tested is
  // false.
  const { relationship, phone, notified, notifiedDate, tested, testedDate, result } = contact;
  const name = contact.name || 'Contact';
  return (
    <PageCard
      title={
        <>
          {name}{' '}
          {tested && result && (
            <Tag color={CONTACT_RESULT_TONES[result]}>
              {labelIn(catalogue.indexContact.results ?? [], result)}
            </Tag>
          )}{' '}
          {contact.linkedEnrolmentId && (
            <Tag color="good" dot>
              Linked to care
            </Tag>
          )}
        </>
      }
      tools={
        <small className="gc-hint">
          {labelIn(catalogue.indexContact.relationships ?? [], relationship) || '—'}
          {phone && ` · ${phone}`}
        </small>
      }
    >
      <Group justify="space-between">
        <Text size="sm">
          Notified: {doneText(notified, notifiedDate)} · Tested: {doneText(tested, testedDate)}
        </Text>
        {canEdit && (
          <Group gap="xs">
            <Button size="xs" variant="default" onClick={() => setOpen('update')}>
              Notify / test / result
            </Button>
            <Button size="xs" variant="subtle" color="red" onClick={() => setOpen('remove')}>
              Remove…
            </Button>
          </Group>
        )}
      </Group>
      {open === 'update' && <UpdateContact client={client} contact={contact} onClose={close} />}
      {open === 'remove' && (
        <ReasonDialog
          title={`Remove ${name}?`}
          message="For a contact that was entered by mistake."
          placeholder="Reason"
          danger
          confirmLabel="Remove"
          done="Removed"
          reload={writes.after().reload}
          onConfirm={reason =>
            departmentWorkspaceService.voidHivContact(departmentId, enrolmentId, contact._id, reason)
          }
          onClose={close}
        />
      )}
    </PageCard>
  );
}

function UpdateContact({ client, contact, onClose }: CardProps & { onClose: () => void }) {
  const { departmentId, enrolmentId, catalogue, writes } = client;
  // Used for the starting values and for the later re-read, so both have the same five fields.
  // Name, relationship and phone are left out and therefore not sent on saving.
  const formOf = ({ notified, notifiedDate, tested, testedDate, result }: IndexContact) => ({
    notified,
    notifiedDate,
    tested,
    testedDate,
    result,
  });
  const draft = useDraft({
    first: formOf(contact),
    // The dates and the result are taken out of the form so that a cleared field, held as an empty
    // string, is sent as null; notified and tested pass through unchanged in the rest.
    save: ({ notifiedDate, testedDate, result, ...form }) =>
      saying(
        departmentWorkspaceService.saveHivContact(departmentId, enrolmentId, contact._id, {
          ...form,
          notifiedDate: notifiedDate || null,
          testedDate: testedDate || null,
          result: result || null,
        }),
      ),
    meanwhile: {
      // Reads the client afresh, since the contact prop is only as new as the last render. Gives
      // undefined when the contact is no longer in the list.
      read: async () => {
        const found = (await client.read()).contacts.find(({ _id }) => _id === contact._id);
        return found && formOf(found);
      },
    },
    ...writes.after(onClose),
  });
  // Taken from the draft, not the contact, so the date and result fields appear as soon as Yes is
  // chosen, before saving. Any answer other than true is kept as false.
  const { notified, tested } = draft.values;
  return (
    <FormDialog
      title="Notify / test / result"
      sub={contact.name}
      draft={draft}
      submit="Save"
      onClose={onClose}
    >
      <Group align="start" mb="sm" gap="lg">
        <YesNoChoice
          label="Notified"
          value={notified}
          onChange={value => draft.change({ notified: value === true })}
        />
        {notified && <DateInput label="Notified on" {...draft.field('notifiedDate')} />}
      </Group>
      <Group align="start" mb="md" gap="lg">
        <YesNoChoice
          label="Tested"
          value={tested}
          onChange={value => draft.change({ tested: value === true })}
        />
        {tested && (
          <>
            <DateInput label="Tested on" {...draft.field('testedDate')} />
            <Select
              label="Result"
              placeholder="—"
              clearable
              data={catalogue.indexContact.results}
              {...draft.field('result')}
            />
          </>
        )}
      </Group>
    </FormDialog>
  );
}
