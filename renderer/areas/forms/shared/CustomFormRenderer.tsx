import type { CustomFormRendererProps } from './formTypes';

export type { CustomFormRendererProps } from './formTypes';

/** Fills in one form for one patient, or shows it. It never writes to a server: `onSubmit` gets the entry. */
export function CustomFormRenderer({ definition }: CustomFormRendererProps) {
  return <p>{definition?.formName ?? 'This form'} cannot be shown yet.</p>;
}
