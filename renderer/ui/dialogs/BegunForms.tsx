import { Alert, Button, Group } from '@mantine/core';
import { useState } from 'react';
import { type BegunForm, begunForms } from './keptTyping';

interface BegunFormsProps<Typed> {
  /** With this the names of their places begin. */
  kind: string;
  /** What somebody was doing: "registering Mary Kila". */
  doing: (typed: Typed) => string;
  /** Something else is typed by now, which must not be lost for it. */
  disabled?: boolean;
  onGoOn: (begun: BegunForm<Typed>) => void;
}

/**
 * Offers to its author what they had not finished when their session ended. For forms that nobody finds again by opening a
 * patient: put in by itself, it would get the next one.
 */
export function BegunForms<Typed extends object>(props: BegunFormsProps<Typed>) {
  const { kind, doing, disabled, onGoOn } = props;
  const [begun, setBegun] = useState(() => begunForms<Typed>(kind));
  const goOn = (form: BegunForm<Typed>) => {
    setBegun(begun.filter(each => each !== form));
    onGoOn(form);
  };
  return begun.map(form => (
    <Alert key={form.place} color="info" mb="md">
      <Group justify="space-between" wrap="nowrap">
        You were {doing(form.typed)} when your session ended ({form.endedAt}).
        <Button size="compact-sm" variant="default" disabled={disabled} onClick={() => goOn(form)}>
          Go on with it
        </Button>
      </Group>
    </Alert>
  ));
}
