import type { ReactNode } from 'react';
import '../referrals.css';

interface CaseSectionProps {
  title: ReactNode;
  /** Beside the title: the version, how long until the patient comes. */
  sub?: ReactNode;
  children?: ReactNode;
}

/** One part of a case on its page. */
export function CaseSection({ title, sub, children }: CaseSectionProps) {
  return (
    <section className="rf-section">
      <header>
        <h3>{title}</h3>
        {sub && <small>{sub}</small>}
      </header>
      {children}
    </section>
  );
}
