/*
 * Puts a question with two answers above the page, with all wording given by the caller. Closing
 * the dialog counts as going back, and that button is marked for the first focus, so going on
 * takes a deliberate step.
 */
import { Button, List, Text } from '@mantine/core';
import { Dialog } from '#ui/dialogs/Dialog';

interface AssignQuestionProps {
  title: string;
  /**
   * Each line is also its React key, so no two may be equal.
   */
  lines: readonly string[];
  note: string;
  goBack: string;
  goOn: string;
  onBack: () => void;
  onGoOn: () => void;
}

/** A doubt of the server that only a person can settle. */
export function AssignQuestion({ title, lines, note, goBack, goOn, onBack, onGoOn }: AssignQuestionProps) {
  return (
    <Dialog
      title={title}
      onClose={onBack}
      foot={
        <>
          <Button variant="default" data-autofocus onClick={onBack}>
            {goBack}
          </Button>
          <Button color="red" onClick={onGoOn}>
            {goOn}
          </Button>
        </>
      }
    >
      <List fz="sm" mb="md">
        {lines.map(line => (
          <List.Item key={line}>{line}</List.Item>
        ))}
      </List>
      <Text fz="sm" mb="md">
        {note}
      </Text>
    </Dialog>
  );
}
