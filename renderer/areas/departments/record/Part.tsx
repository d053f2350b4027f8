import { Text } from '@mantine/core';
import type { ReactNode } from 'react';

interface PartProps {
  title: string;
  tools?: ReactNode;
  children: ReactNode;
}

/** A part of an enrolment's record, from edge to edge. */
export const Part = ({ title, tools, children }: PartProps) => (
  <section className="de-part" aria-label={title}>
    <header>
      <h3>{title}</h3>
      {tools}
    </header>
    {children}
  </section>
);

/** In place of what plans ahead: nobody looks for whoever has left. */
export const ClosedNote = () => (
  <Text size="sm" px="md" py="xs" role="status">
    This enrolment is closed. Reopen the enrolment first to plan for this patient.
  </Text>
);
