/*
 * Picks the settings to show from the outline's selection: a standard block, a single field, a
 * section, or the form itself when none of these is found. It keeps no state of its own.
 * Everything shown comes from the props, and each edit goes back through a callback as a patch
 * holding just the changed property, addressed by field code or section key where it isn't the
 * form's own. The parent must therefore apply the patch and pass the new draft or form down before
 * the boxes show it.
 */
import { Button, Select, Textarea, TextInput } from '@mantine/core';
import { choicesOf } from '#core/kit/words';
import { FORM_CATEGORIES } from '../../services/builderWords';
import type { GroupedIssues } from '../../services/draftCheck';
import type { StandardBlockTemplate } from '../../services/formBlocks';
import type { FormBuilderMeta } from '../../services/formBuilding';
import type { FormField, FormSection } from '../../services/formDefinition';
import type { FormDraft } from '../../services/formPlaces';
import { IssueList } from '../IssueMarks';
import type { EditorSelection, FormWork } from '../useFormEditing';
import { BlockInfoPanel } from './BlockInfoPanel';
import { FieldSettings } from './FieldSettings';
import type { PreviewValues } from './FormulaEditor';

interface SettingsPanelProps {
  selection: EditorSelection;
  draft: FormDraft;
  /**
   * The draft is left out here because it comes as its own prop. The code hint is drawn only where
   * formCode is set.
   */
  form: Omit<FormWork, 'draft'> & { formCode?: string };
  meta: FormBuilderMeta;
  lockedCodes: ReadonlySet<string>;
  retiredCodes: ReadonlySet<string>;
  publishedOf: (code: string) => FormField | undefined;
  issues: GroupedIssues;
  onChangeField: (code: string, patch: Partial<FormField>) => void;
  onChangeSection: (key: string, patch: Partial<FormSection>) => void;
  onRemoveSection: (key: string) => void;
  /**
   * The patch type leaves the draft out, so fields and sections can't be changed by this way; they
   * have their own callbacks above.
   */
  onChangeForm: (patch: Partial<Omit<FormWork, 'draft'>>) => void;
  previewValues?: PreviewValues;
  blockRequiredBy: (blockCode: string) => readonly string[];
  onRemoveBlock: (block: StandardBlockTemplate) => void;
  onUpgradeBlock: (block: StandardBlockTemplate) => void;
}

/** The settings of what is selected in the outline; of the form where nothing is. */
export function SettingsPanel(props: SettingsPanelProps) {
  const { selection, draft, form, meta, issues, onChangeForm } = props;
  const key = selection?.key;
  // False for another kind of selection, undefined for a key that is no longer in the draft. Both
  // count as nothing found, so the choice below moves on.
  const section = selection?.kind === 'section' && draft.sections.find(each => each.key === key);
  const field = selection?.kind === 'field' && draft.fields.find(({ code }) => code === key);
  // For a question inside a block, key names the question and block names its block. With { kind:
  // 'blockField', key: 'pulse', block: 'vitals' } the block looked up is 'vitals', and 'pulse' is
  // handed on as fieldCode.
  const blockCode = selection?.kind === 'blockField' ? selection.block : key;
  const isBlock = selection?.kind === 'block' || selection?.kind === 'blockField';
  // blockCode also holds the key of a selected field or section, so isBlock has to be tested
  // first: otherwise a field that shares its code with a block would open the block's panel.
  const block = isBlock && meta.standardBlocks.find(({ code }) => code === blockCode);

  if (block)
    return (
      <BlockInfoPanel
        block={block}
        fieldCode={selection?.kind === 'blockField' ? key : undefined}
        draft={draft}
        requiredBy={props.blockRequiredBy(block.code)}
        onRemove={props.onRemoveBlock}
        onUpgrade={props.onUpgradeBlock}
      />
    );
  if (field)
    return (
      <FieldSettings
        field={field}
        draft={draft}
        meta={meta}
        locked={props.lockedCodes.has(field.code)}
        retired={props.retiredCodes}
        publishedOf={props.publishedOf}
        issues={issues.byField[field.code]}
        previewValues={props.previewValues}
        onChangeField={props.onChangeField}
      />
    );
  if (section)
    return (
      <>
        <h2>Section</h2>
        <TextInput
          label="Title"
          maxLength={200}
          value={section.title}
          onChange={event => props.onChangeSection(section.key, { title: event.currentTarget.value })}
        />
        <Textarea
          label="Note (printed under the title)"
          rows={2}
          maxLength={500}
          value={section.note ?? ''}
          onChange={event => props.onChangeSection(section.key, { note: event.currentTarget.value })}
        />
        <IssueList issues={issues.bySection[section.key]} />
        <Button variant="default" color="red" size="xs" onClick={() => props.onRemoveSection(section.key)}>
          Remove section and its fields
        </Button>
      </>
    );
  // Reached with no selection, and also when the selected key has gone, for instance just after
  // its section was removed. A name under 2 characters, spaces at the ends not counted, shows an
  // error but is still passed on; an empty choice of category is not.
  return (
    <>
      <h2>Form</h2>
      <TextInput
        label="Name"
        maxLength={120}
        error={form.name.trim().length < 2 && 'Give the form a name of at least 2 characters.'}
        value={form.name}
        onChange={event => onChangeForm({ name: event.currentTarget.value })}
      />
      <Textarea
        label="Description"
        rows={2}
        maxLength={2000}
        value={form.description}
        onChange={event => onChangeForm({ description: event.currentTarget.value })}
      />
      <Select
        label="Category"
        allowDeselect={false}
        data={choicesOf(FORM_CATEGORIES)}
        value={form.category}
        onChange={category => category && onChangeForm({ category })}
      />
      {form.formCode && <p className="fe-hint">Form code: {form.formCode} (fixed)</p>}
      <IssueList issues={issues.form} />
      <p className="fe-hint">Select a field or section in the outline to edit it.</p>
    </>
  );
}
