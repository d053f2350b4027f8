import { Alert, UnstyledButton } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import type { RefObject } from 'react';
import type { ClinicalFormDefinition } from '../../services/formDefinition';
import type { FormFilling } from './useFormFilling';

interface ErrorSummaryProps {
  definition: ClinicalFormDefinition;
  filling: Pick<FormFilling, 'errors' | 'rowErrors'>;
  place: RefObject<HTMLDivElement | null>;
}

const FIELDS = 'input, select, textarea, button';

/** Shows an input and puts the keyboard into it. */
function goToInput(id: string): void {
  const found = document.getElementById(id);
  const input = found?.matches(FIELDS) ? found : (found?.querySelector<HTMLElement>(FIELDS) ?? found);
  input?.scrollIntoView({ block: 'center' });
  input?.focus({ preventScroll: true });
}

interface Problem {
  id: string;
  label: string;
}

function problemsOf(
  { fields }: ClinicalFormDefinition,
  { errors, rowErrors }: ErrorSummaryProps['filling'],
): Map<string, Problem[]> {
  const found = new Map<string, Problem[]>();
  const add = (section: string, problem: Problem) =>
    found.set(section, [...(found.get(section) ?? []), problem]);
  const labels = new Map(fields.map(({ code, label }) => [code, label]));
  for (const { code, label, section = '' } of fields)
    if (Object.hasOwn(errors, code)) add(section, { id: `cf-${code}`, label });
  for (const [section, rows] of Object.entries(rowErrors)) {
    for (const [row, problems] of Object.entries(rows)) {
      for (const code of Object.keys(problems)) {
        const id = `cf-${section}-${row}-${code}`;
        add(section, { id, label: `${labels.get(code) ?? code}, row ${Number(row) + 1}` });
      }
    }
  }
  return found;
}

/** Everything that keeps a form from being saved, each a way to its question. */
export function ErrorSummary({ definition, filling, place }: ErrorSummaryProps) {
  const problems = problemsOf(definition, filling);
  if (problems.size === 0) return null;
  const titleOf = (key: string) => definition.sections.find(section => section.key === key)?.title || key;
  return (
    <Alert
      ref={place}
      role="alert"
      color="red"
      className="cf-problems"
      icon={<IconAlertTriangle size={18} />}
      title="This form cannot be saved until these are filled in:"
    >
      {[...problems].map(([section, fields]) => (
        <div key={section}>
          <b>{titleOf(section)}</b>
          {fields.map(({ id, label }) => (
            <UnstyledButton key={id} fz="sm" td="underline" onClick={() => goToInput(id)}>
              {label}
            </UnstyledButton>
          ))}
        </div>
      ))}
    </Alert>
  );
}
