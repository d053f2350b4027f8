import { UnstyledButton } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import { type RefObject, useEffect, useState } from 'react';
import type { SectionState } from './formLayout';

interface SectionListProps {
  sections: readonly SectionState[];
  /** Holds the sections. */
  form: RefObject<HTMLElement | null>;
  /** How many are on the page by now. */
  drawn: number;
}

/** The section that is read now: the first one in the upper part of what is seen. */
function useSectionInSight({ sections, form, drawn }: SectionListProps): string | undefined {
  const [inSight, setInSight] = useState<readonly string[]>([]);
  const keys = sections.map(({ key }) => key).join('\n');
  // biome-ignore lint/correctness/useExhaustiveDependencies: sections that are drawn later are observed too
  useEffect(() => {
    const seen = new Set<string>();
    const observer = new IntersectionObserver(
      changes => {
        for (const { target, isIntersecting } of changes) {
          const key = (target as HTMLElement).dataset.section ?? '';
          if (isIntersecting) seen.add(key);
          else seen.delete(key);
        }
        setInSight(keys.split('\n').filter(key => seen.has(key)));
      },
      { rootMargin: '-80px 0px -50% 0px' },
    );
    for (const section of form.current?.querySelectorAll('[data-section]') ?? []) observer.observe(section);
    return () => observer.disconnect();
  }, [keys, form, drawn]);
  return inSight[0] ?? sections[0]?.key;
}

/** The sections of a long form: what is missing where, and a way to each. */
export function SectionList(props: SectionListProps) {
  const { sections, form } = props;
  const present = useSectionInSight(props);
  const show = (key: string) => {
    const section = form.current?.querySelector<HTMLElement>(`[data-section="${CSS.escape(key)}"]`);
    section?.scrollIntoView({ block: 'start' });
    section?.querySelector<HTMLElement>('input, select, textarea')?.focus({ preventScroll: true });
  };
  return (
    <nav className="cf-sections" aria-label="Sections">
      {sections.map(({ key, title, left, isAnswered }) => (
        <UnstyledButton
          key={key}
          aria-current={key === present ? 'location' : undefined}
          onClick={() => show(key)}
        >
          <span>{title}</span>
          {left > 0 && <small>{left} left</small>}
          {left === 0 && isAnswered && <IconCheck size={16} aria-label="Complete" />}
        </UnstyledButton>
      ))}
    </nav>
  );
}
