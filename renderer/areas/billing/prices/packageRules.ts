/*
 * The rules behind the package dialogs and table: searching, turning a package into an editable
 * draft, checking the draft and building the body to send. They are plain functions without state,
 * so the dialogs keep the draft and call these on it.
 */
import type { Fields } from '#core/kit/answers';
import type { Problems } from '#ui/dialogs/useDraft';
import type { ServicePackage } from '../services/packagesService';

/**
 * The line break keeps a match from running across both parts: name "Basic" with code "CB1" is not
 * found by "iccb".
 */
export const fitsSearch = ({ name, code }: ServicePackage, search: string): boolean =>
  `${name}\n${code}`.toLowerCase().includes(search.trim().toLowerCase());

export interface ComponentDraft {
  key: number;
  description: string;
  quantity: number | '';
}

export interface PackageDraft {
  name: string;
  code: string;
  category: string;
  price: number | '';
  description: string;
  components: ComponentDraft[];
}

export const emptyComponent = (key: number): ComponentDraft => ({ key, description: '', quantity: 1 });

/**
 * An empty category falls back to "procedure" because of `||`, while `??` keeps a price of 0. A
 * package without components starts with one blank row.
 */
export const packageDraftOf = (known?: ServicePackage): PackageDraft => ({
  name: known?.name ?? '',
  code: known?.code ?? '',
  category: known?.category || 'procedure',
  price: known?.price ?? '',
  description: known?.description ?? '',
  components: known?.components.length
    ? known.components.map((component, key) => ({ key, ...component }))
    : [emptyComponent(0)],
});

/**
 * Leaves out blank rows and counts an empty quantity as 1, as `packageBody` does, so the text
 * matches what would be saved.
 */
export const includedText = ({ components }: PackageDraft): string =>
  components
    .filter(({ description }) => description.trim())
    .map(({ description, quantity }) => `${quantity || 1} × ${description}`)
    .join('; ');

/**
 * The empty price needs its own test: `'' < 0` is false, and `Number('')` would be sent as 0.
 */
export const checkPackage = ({ name, price }: PackageDraft): Problems<PackageDraft> => ({
  ...(!name.trim() && { name: 'Enter a package name.' }),
  ...((price === '' || price < 0) && { price: 'Enter a valid package price.' }),
});

/** The code stays what it was; an emptied summary is cleared by name. */
export const packageBody = (form: PackageDraft, isNew: boolean): Fields => ({
  name: form.name.trim(),
  category: form.category,
  price: Number(form.price),
  description: form.description.trim() || (isNew ? undefined : ''),
  components: form.components
    .filter(component => component.description.trim())
    .map(({ description, quantity }) => ({ description: description.trim(), quantity: quantity || 1 })),
  ...(isNew && form.code.trim() && { code: form.code.trim().toUpperCase() }),
});
