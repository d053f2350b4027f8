/*
 * Sends the kitchen's acknowledgement of one amendment, with whatever reply was typed beside the
 * button. The text stays in local state until the button runs the action, which passes it to the
 * service and is given the caller's reload; a failure shows above the field.
 */
import { Button, TextInput } from '@mantine/core';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { type ActionOptions, useAction } from '#ui/data/useAction';
import { cateringService } from '../services/cateringService';

interface AcknowledgeProps {
  amendmentId: string;
  reload: ActionOptions<unknown>['reload'];
}

/** The kitchen has seen a change of a ward. What it answers is told to whoever made the change. */
export function Acknowledge({ amendmentId, reload }: AcknowledgeProps) {
  const [reply, setReply] = useState('');
  // The reply goes as typed, untrimmed; with nothing typed it is an empty string, and the button
  // works all the same.
  const acknowledge = useAction(() => cateringService.acknowledge(amendmentId, reply), {
    done: 'Amendment acknowledged.',
    reload,
  });
  return (
    <>
      <ActionError of={acknowledge} w="100%" mb={0} />
      <div className="ml-answer">
        <TextInput
          size="xs"
          aria-label="Reply to the ward"
          placeholder="Reply, for example: tray taken off"
          maxLength={200}
          value={reply}
          onChange={event => setReply(event.currentTarget.value)}
        />
        <Button size="xs" variant="default" loading={acknowledge.busy} onClick={() => void acknowledge.run()}>
          Acknowledge amendment
        </Button>
      </div>
    </>
  );
}
