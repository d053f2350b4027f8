import { Button, Radio, Stack, Text } from '@mantine/core';
import { useState } from 'react';
import { Dialog } from './Dialog';
import type { Difference } from './meanwhileRules';

interface MeanwhileDialogProps<Form> {
  differences: readonly Difference<Form>[];
  /** Gets the parts that hold as the colleague saved them; nothing when the person goes back to the form. */
  answer: (theirs?: readonly Difference<Form>[]) => void;
}

type Side = 'yours' | 'theirs';

/** Compares what a person is about to save with what a colleague has saved since the form was opened. */
export function MeanwhileDialog<Form>({ differences, answer }: MeanwhileDialogProps<Form>) {
  // Where both have changed the same, nothing is chosen for them.
  const [sides, setSides] = useState<readonly (Side | '')[]>(() =>
    differences.map(({ clash }) => (clash ? '' : 'theirs')),
  );
  const [asked, setAsked] = useState(false);
  const submit = () => {
    setAsked(true);
    if (sides.every(Boolean)) answer(differences.filter((_, at) => sides[at] === 'theirs'));
  };
  return (
    <Dialog
      title="A colleague has changed this meanwhile"
      size={560}
      // It comes from a form, often in a dialog, and stands above it.
      zIndex={2200}
      onClose={() => answer()}
      onSubmit={submit}
      foot={
        <>
          <Button variant="default" onClick={() => answer()}>
            Back to the form
          </Button>
          <Button type="submit">Save what is chosen</Button>
        </>
      }
    >
      <Text size="sm" mb="md">
        Nothing has been saved yet. Please choose what is right.
      </Text>
      <Stack gap="md" mb="md">
        {differences.map((difference, at) => (
          <Radio.Group
            key={difference.label}
            label={difference.label}
            description={difference.clash ? undefined : 'You have not changed this.'}
            value={sides[at]}
            error={asked && !sides[at] && 'Please choose one.'}
            onChange={side => setSides(now => now.with(at, side as Side))}
          >
            <Choice side="yours" name="Yours" text={difference.yours} />
            <Choice side="theirs" name="Your colleague's" text={difference.theirs} />
          </Radio.Group>
        ))}
      </Stack>
    </Dialog>
  );
}

const Choice = ({ side, name, text }: { side: Side; name: string; text: string }) => (
  <Radio
    mt="xs"
    value={side}
    label={
      <span className="dialog-message">
        {name}: {text ? <strong>{text}</strong> : 'nothing entered'}
      </span>
    }
  />
);
