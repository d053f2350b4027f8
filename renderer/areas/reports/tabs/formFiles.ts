/** How a form is called in a file's name: "anc-visit". */
export const formCodeSlug = (code: string): string => code.toLowerCase().replaceAll('_', '-') || 'form';

export const formatPercentOrDash = (value: unknown): string =>
  value === null || value === undefined || value === '' ? '—' : `${value}%`;
