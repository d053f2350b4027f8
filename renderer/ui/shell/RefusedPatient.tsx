/*
 * Offers the answers to a registration that the server refused, and sends it again or joins it to
 * a record that exists. Three actions share the one refused write: "same" compares it with the
 * server's records and accepts one of them, while "other" and "birth" correct its fields and hand
 * it back through onTryAgain. Each action keeps its own busy state and error. The code of the
 * refusal and the fields of the registration decide which buttons are drawn.
 */
import { Button, Group } from '@mantine/core';
import { getUserDisplayName } from '#core/display/names';
import { isRefusal } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { asText, type Fields, firstOf, inside, recordOf } from '#core/kit/answers';
import { dateOnly, formatDay } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { path } from '#core/kit/paths';
import { inWords } from '#core/kit/words';
import { acceptExistingPatient, correctRefusedWrite, type RefusedWrite } from '#core/offline/refusedWrites';
import { joinRecords } from '#core/offline/sameRecord';
import { processSyncQueue } from '#core/offline/syncEngine';
import { POSSIBLE_DUPLICATE } from '#core/offline/syncRules';
import { ActionError } from '../data/ActionError';
import { useAction } from '../data/useAction';
import { usePrompt } from '../dialogs/usePrompt';

/**
 * The date may stand under either of two names, and its time is dropped: 2026-03-02T00:00:00.000Z
 * reads as 2 Mar 2026.
 */
function personText(record: unknown): string {
  const person = inside(record);
  const born = formatDay(dateOnly(asText(firstOf(person.dateOfBirth, person.birthDate))), 'short', 'unknown');
  return `${getUserDisplayName(person, 'no name')}, born ${born}`;
}

/** Under which name a registration carries the telephone number by which the server found somebody. */
const phoneIn = (data: unknown): string | undefined =>
  ['phoneNumber', 'phone'].find(name => asText(inside(data)[name]));

interface RefusedPatientProps {
  write: RefusedWrite;
  /** Puts it back in line and waits for the outcome. */
  onTryAgain: (write: RefusedWrite) => Promise<void>;
}

/**
 * What the server would have asked whoever registers a patient, had it been there: is this somebody whom it knows, or
 * another person? Was the patient born here?
 */
export function RefusedPatient({ write, onTryAgain }: RefusedPatientProps) {
  const { about, data, existingId, otherIds = [], alreadyOnServer, code } = write;
  const prompt = usePrompt();

  // The correction is stored first, because it yields the id under which the write is then tried
  // again.
  const sendWith = async (fields: Fields) =>
    onTryAgain({ ...write, id: await correctRefusedWrite(write, fields) });

  /** True once its author has said that this is the one, and the record has what it lacked. */
  const isJoined = async (id: string): Promise<boolean> => {
    const address = path`/patients/${id}`;
    // Read anew for each candidate, since the question tells what stands on the server.
    const found = inside(recordOf(await apiClient.get(address, {}, { noOffline: true }), 'patient'));
    // Only "added" is sent to the record; "differing" is merely told in the question. A child's
    // village goes into a record that has none, but the first name there stays.
    const { added, lists, differing } = joinRecords(data, found);
    const isSame = await prompt.confirm({
      title: 'Is this the same person?',
      message: (
        <>
          Entered here: {personText(data)}. On the server: {personText(found)}. What was entered here goes
          into that record.
          {differing.length > 0 &&
            ` It keeps its own, which differs: ${differing.map(name => `${inWords(name)} ${asText(found[name])} (entered here: ${asText(inside(data)[name])})`).join(', ')}.`}
        </>
      ),
      confirmLabel: 'This is the same person',
      cancelLabel: 'Not the same',
      danger: true,
    });
    // A "no" ends here, and so does a "yes" with nothing to add: no empty update is sent.
    if (!isSame || Object.keys(added).length === 0) return isSame;
    try {
      const options = { collection: 'patients', itemId: id, operation: 'update', lists } as const;
      await apiClient.patch(address, added, options);
    } catch (error) {
      // Notes and visits that belong to this person must not wait for ever because of it.
      const names = Object.keys(added).map(inWords).join(', ');
      // Only a refusal leads to this second question. Any other error is thrown on, and the
      // registration is then not accepted as the existing patient, so it can be answered again.
      const goOn =
        isRefusal(error) &&
        (await prompt.confirm({
          title: 'The record does not take what was entered',
          message: `${apiErrorMessage(error)} Not saved would be: ${names}.`,
          confirmLabel: 'Go on without it',
          cancelLabel: 'Keep the entry',
          danger: true,
        }));
      if (!goOn) throw error;
    }
    return true;
  };
  const same = useAction(
    async () => {
      // The candidates are asked about one by one, existingId first. The first "yes" ends the
      // search; after "no" to all of them the write stays as it was.
      for (const id of [existingId, ...otherIds]) {
        if (!id || !(await isJoined(id))) continue;
        // Accepting comes before the pass through the queue, so that notes waiting for this
        // registration go out under the id of the existing patient.
        await acceptExistingPatient(write, id);
        await processSyncQueue({ force: true });
        return;
      }
    },
    { done: false },
  );

  const isLikely = code === POSSIBLE_DUPLICATE;
  // Stays undefined for a likely duplicate, where the number is not what is asked about, and for a
  // registration without a number. In the second case "Another person" is not offered.
  const phone = isLikely ? undefined : phoneIn(data);
  const other = useAction(
    async () => {
      if (isLikely) {
        const isOther = await prompt.confirm({
          title: `${about.person ?? 'This'} is another person`,
          message:
            'A record of their own is made. Whoever has two records is in danger: what stands in one is missing in the other.',
          confirmLabel: 'Register this person',
          danger: true,
        });
        if (isOther) await sendWith({ forceCreateNew: true });
        return;
      }
      // The button is drawn only for a likely duplicate or with a phone field, so here "phone" is
      // set and the fallback just satisfies the type.
      const name = phone ?? '';
      const number = await prompt.ask({
        title: `${about.person ?? 'This'} is another person`,
        message:
          'The server knows this telephone number from somebody else. Correct it, or leave it empty where there is none.',
        label: 'Telephone number',
        value: asText(inside(data)[name]),
        required: false,
        confirmLabel: 'Save and try again',
      });
      // Undefined means no answer and sends nothing. An emptied field is an answer, and goes out
      // under the same name that the registration used.
      if (number !== undefined) await sendWith({ [name]: number });
    },
    { done: false },
  );
  const birth = useAction(
    (isHere: boolean) => sendWith(isHere ? { confirmBornInFacility: true } : { bornInFacility: false }),
    { done: false },
  );

  const asksBirth = code === 'NO_BIRTH_RECORD';
  // Stands below the hooks, which must run at every drawing. Refused writes of other collections,
  // and registrations refused for other reasons, get no buttons here.
  if (write.collection !== 'patients' || !(alreadyOnServer || asksBirth)) return null;
  const busy = same.busy || other.busy || birth.busy;
  return (
    <>
      <ActionError of={same} />
      <ActionError of={other} />
      <ActionError of={birth} />
      <Group gap="xs">
        {existingId && (
          <Button size="xs" loading={same.busy} disabled={busy} onClick={() => same.run()}>
            This is the same person
          </Button>
        )}
        {(isLikely || phone) && (
          <Button
            size="xs"
            variant="default"
            loading={other.busy}
            disabled={busy}
            onClick={() => other.run()}
          >
            Another person
          </Button>
        )}
        {asksBirth && (
          <>
            <Button size="xs" loading={birth.busy} onClick={() => birth.run(true)}>
              Born in this facility
            </Button>
            <Button size="xs" variant="default" disabled={busy} onClick={() => birth.run(false)}>
              Born elsewhere
            </Button>
          </>
        )}
      </Group>
    </>
  );
}
