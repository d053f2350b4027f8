/*
 * Collects a name, a category and a starting point, and creates a draft form from them. The first
 * values come from the library template or the form to copy, where one is given, and from `BLANK`
 * otherwise. On saving, `newFormOf` reduces the entries to a request with one source at most, and
 * the new form's id goes to `onCreated`.
 */
import { Select, TextInput } from '@mantine/core';
import { choicesOf } from '#core/kit/words';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { FORM_CATEGORIES } from '../services/builderWords';
import { customFormsService } from '../services/customFormsService';
import type { NewForm } from '../services/formBuilderApi';
import type { CustomFormSummary, FormBuilderMeta } from '../services/formBuilding';
import type { LibraryTemplate } from '../services/formLibrary';

interface CreateFormDialogProps {
  /** The library's template that it begins with. */
  template?: LibraryTemplate;
  /**
   * Only presets the fields: the person can still pick another form to copy, or clear it, unless a
   * template is given.
   */
  copied?: CustomFormSummary;
  forms: readonly CustomFormSummary[];
  meta: FormBuilderMeta;
  onClose: () => void;
  onCreated: (formId: string) => void;
}

/**
 * The empty string means "nothing picked", which lets `newFormOf` leave a key out by a plain truth
 * test.
 */
const BLANK = { name: '', category: 'general', fromFormId: '', templateTouchpoint: '' };

/** What a new form begins with: one source only, and a place's template only where nothing is copied. */
function newFormOf(
  { name, category, fromFormId, templateTouchpoint }: typeof BLANK,
  fromLibraryId?: string,
): NewForm {
  // The library template wins over a copied form: with both ids present only `fromLibraryId` is
  // sent. The place's select disappears once a form to copy is picked, but its value may remain in
  // the draft, so it has to be dropped here.
  const isCopy = Boolean(fromLibraryId || fromFormId);
  return {
    name: name.trim(),
    category: category || 'general',
    ...(fromLibraryId ? { fromLibraryId } : fromFormId && { fromFormId }),
    ...(!isCopy && templateTouchpoint && { templateTouchpoint }),
  };
}

export function CreateFormDialog(props: CreateFormDialogProps) {
  const { template, copied, forms, meta, onClose, onCreated } = props;
  // The template's name comes before the "(copy)" name. Only a copied form hands over its
  // category; a template starts at `general`.
  const draft = useDraft({
    first: {
      ...BLANK,
      name: template?.name ?? (copied ? `${copied.name} (copy)` : ''),
      category: copied?.category || 'general',
      fromFormId: copied?._id ?? '',
    },
    // Counts after trimming, as the name is also trimmed before it is sent: " A " has length 1 and
    // is refused, "AB" passes.
    check: ({ name }) => (name.trim().length < 2 ? { name: 'Give the form a name.' } : {}),
    // The template is not a field of the draft, so its id is added only at this point.
    save: form => customFormsService.create(newFormOf(form, template?._id)),
    done: 'Draft created',
    onDone: ({ _id }) => onCreated(_id),
  });
  const { values, field } = draft;
  // A place is offered only when it is both allowed and on screen; failing either one leaves it
  // out.
  const points = meta.touchpoints.filter(({ allowed, onScreen }) => allowed && onScreen);
  return (
    <FormDialog
      title="New form"
      sub={template && `From the library template “${template.name}”`}
      draft={draft}
      submit="Create draft"
      onClose={onClose}
    >
      <TextInput label="Name" withAsterisk data-autofocus maxLength={120} mb="md" {...field('name')} />
      <Select
        label="Category"
        allowDeselect={false}
        data={choicesOf(FORM_CATEGORIES)}
        mb="md"
        {...field('category')}
      />
      {!template && (
        <>
          <Select
            label="Copy another form"
            placeholder="Start with a blank form"
            clearable
            searchable
            data={forms.map(({ _id, name }) => ({ value: _id, label: name }))}
            mb="md"
            {...field('fromFormId')}
          />
          {!values.fromFormId && (
            <Select
              label="Prepare it for a place"
              description="Places it there, with the standard blocks that are usual"
              placeholder="No place yet"
              clearable
              data={points.map(({ code, label }) => ({ value: code, label }))}
              mb="md"
              {...field('templateTouchpoint')}
            />
          )}
        </>
      )}
    </FormDialog>
  );
}
