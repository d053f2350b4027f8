/*
 * Releases a body to a named recipient after looking up afresh whether an autopsy holds it. The
 * answer replaces the row that was passed in, and the hold, an earlier release, the recipient and
 * the doubt about an examination are all read from it. These decide both whether the button works
 * and which alert is shown. Without a connection the release stays possible, but it is marked as
 * blind and the alert asks for a call first.
 */
import { Alert, Button, Checkbox, TextInput } from '@mantine/core';
import { IconAlertTriangle, IconCircleCheckFilled } from '@tabler/icons-react';
import { useState } from 'react';
import { isOfflineError, statusOf } from '#core/http/ApiError';
import { byHospitalClock, formatDateTime, formatDay, timeNow } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { identityFacts } from '#ui/people/patientIdentity';
import { releaseBody } from '../../services/bodyRelease';
import type { DeceasedListRow } from '../../services/death';
import { AUTOPSY_HOLDS_BODY, autopsyHoldsBody, notExamined, recipientOf } from '../../services/deathRules';
import { registryService } from '../../services/registryService';

interface ReleaseBodyDialogProps {
  death: DeceasedListRow;
  onClose: () => void;
}

/** Whether an autopsy needs the body is asked now: it may have been ordered a minute ago. */
async function lookUp(death: DeceasedListRow, signal?: AbortSignal) {
  const now = await registryService.getDeath(death._id, signal);
  // The time is taken after the answer has come, so the alert dates the answer and not the
  // question.
  return { now, at: timeNow() };
}

/** Hands a body over. Nobody takes this back: it names the person, who takes them, and looks for an autopsy. */
export function ReleaseBodyDialog({ death, onClose }: ReleaseBodyDialogProps) {
  // Runs as soon as the dialog opens; the release button stays disabled until it has ended.
  const look = useLoaded({ choice: [death._id], load: signal => lookUp(death, signal) });
  // A copy on this device tells nothing of an autopsy that was ordered since.
  const found = look.fromCache ? undefined : look.data;
  // Without a live answer the row passed in takes its place, so a hold or a release it already
  // shows still blocks the button.
  const known = found?.now ?? death;
  const named = recipientOf(known);
  // Undefined until the field is touched. An emptied field is '' and not undefined, so ?? keeps it
  // empty and does not put the recorded name back.
  const [typed, setTyped] = useState<string>();
  const recipient = typed ?? named;
  const isHeld = autopsyHoldsBody(known.autopsy);
  // Nobody has judged whether the police need the body: whoever gives it away answers for that.
  const doubt = notExamined(known);
  // Needed only where there is a doubt: the checkbox is then shown, and the button waits for it.
  const [isAnswered, setAnswered] = useState(false);
  const isLooking = look.loading;
  // It has answered, and knows no such death, or nothing that could be read: that is no lost line.
  const refusal =
    look.error && !look.data && !isOfflineError(look.error)
      ? apiErrorMessage(look.error, 'the server did not say why')
      : '';
  const bay = known.morgueBay;

  // isBlind tells releaseBody that no live answer stands behind this release; an answer from the
  // cache counts as blind too. After a failure the lookup runs again, which disables the button
  // until it ends, and the alert then shows the present state.
  const release = useAction(() => releaseBody(death, { to: recipient, isBlind: !found }), {
    done: `The body of ${death.name} is released`,
    failed: 'Could not release the body.',
    // What is said below may have changed meanwhile: an autopsy, or the line.
    onFailed: () => void look.reload(),
    onDone: onClose,
  });

  // The alerts exclude each other, and the first that fits wins: looking, refusal, released
  // already, held, looked up, no connection. The first four also disable the button, as do a
  // recipient of spaces alone and an unanswered doubt. A lost connection gives no refusal, so it
  // reaches the last alert with the button still usable. The button for keeping the body takes the
  // focus, so a hasty Enter does not release it.
  return (
    <Dialog
      title={`Release the body of ${death.name}?`}
      sub={[
        `Died ${formatDay(byHospitalClock(death.diedAt), 'short')}`,
        ...identityFacts(death.patient),
      ].join(' · ')}
      size={600}
      busy={release.busy}
      onClose={onClose}
      foot={leave => (
        <>
          <Button
            color="red"
            mr="auto"
            loading={release.busy}
            disabled={
              isLooking ||
              refusal !== '' ||
              isHeld ||
              known.isReleased ||
              !recipient.trim() ||
              (doubt !== '' && !isAnswered)
            }
            onClick={() => release.run()}
          >
            Release body
          </Button>
          <Button variant="default" onClick={leave} data-autofocus>
            {bay ? `Keep in ${bay}` : 'Keep in the morgue'}
          </Button>
        </>
      )}
    >
      <ActionError of={release} />
      <TextInput
        label="Released to"
        withAsterisk
        description={
          named
            ? 'As the record of the death names them. Change it if somebody else takes the body.'
            : 'The record names nobody. Name and relation, or the funeral service.'
        }
        value={recipient}
        onChange={event => setTyped(event.currentTarget.value)}
        mb="md"
      />
      {doubt && !isHeld && !known.isReleased && (
        <Checkbox
          label={`${doubt} The body may leave anyway.`}
          checked={isAnswered}
          onChange={event => setAnswered(event.currentTarget.checked)}
          mb="md"
        />
      )}
      {isLooking ? (
        <Alert color="gray" role="status">
          Looking whether an autopsy needs the body…
        </Alert>
      ) : refusal ? (
        <Alert color="red" icon={<IconAlertTriangle size={18} />}>
          {statusOf(look.error) === 404
            ? 'The record of this death was taken back meanwhile.'
            : `Whether an autopsy needs the body could not be looked up: ${refusal}`}
        </Alert>
      ) : known.isReleased ? (
        <Alert color="orange" icon={<IconAlertTriangle size={18} />}>
          The body has been released already{known.releasedTo && `, to ${known.releasedTo}`}.
        </Alert>
      ) : isHeld ? (
        <Alert color="red" icon={<IconAlertTriangle size={18} />}>
          {AUTOPSY_HOLDS_BODY}
        </Alert>
      ) : found ? (
        <Alert
          color={doubt ? 'orange' : 'info'}
          icon={doubt ? <IconAlertTriangle size={18} /> : <IconCircleCheckFilled size={18} />}
        >
          No autopsy holds the body: looked up now, {formatDateTime(found.at, 'short')}.{' '}
          {bay && `${bay} becomes free. `}Compare the tag on the body before it leaves.
        </Alert>
      ) : (
        <Alert color="orange" icon={<IconAlertTriangle size={18} />}>
          Nobody could be asked whether an autopsy was ordered meanwhile: there is no connection. Call whoever
          orders autopsies first. The release is saved on this computer and sent once the connection is back.
        </Alert>
      )}
    </Dialog>
  );
}
