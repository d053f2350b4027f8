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
