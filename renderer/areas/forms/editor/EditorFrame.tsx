import { UnstyledButton } from '@mantine/core';
import {
  type ReactNode,
  startTransition,
  useCallback,
  useDeferredValue,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { counted } from '#core/display/counts';
import { usePrompt } from '#ui/dialogs/usePrompt';
import type { SortItem } from '#ui/sortable/SortArea';
import { fieldTypeName } from '../services/builderWords';
import { diffDraftFields } from '../services/draftChanges';
import { groupLintIssues, isSaidAtOnce, type LintIssue, ruleIssues } from '../services/draftCheck';
import {
  addStandardBlock,
  placementBlockHints,
  removeStandardBlock,
  type StandardBlockTemplate,
  toggleBlockMember,
  upgradeBlock,
} from '../services/formBlocks';
import { type BuiltForm, type FormBuilderMeta, pointLabel } from '../services/formBuilding';
import type { FormField, FormSection } from '../services/formDefinition';
import {
  addField,
  addSection,
  duplicateField,
  moveField,
  moveSection,
  removeField,
  removeSection,
  updateField,
  updateSection,
} from '../services/formDraft';
import type { FormDraft } from '../services/formPlaces';
import { fieldsOfSection } from '../services/formRules';
import type { OutlineHandlers } from './outline/FormOutline';
import { Workbench } from './outline/Workbench';
import { PlacementEditor } from './places/PlacementEditor';
import { PlacesBar } from './places/PlacesBar';
import { LiveDraftPreview } from './preview/LiveDraftPreview';
import type { PreviewValues } from './settings/FormulaEditor';
import { SettingsPanel } from './settings/SettingsPanel';
import type { Editing, EditorSelection } from './useFormEditing';
import './form-editor.css';

interface EditorFrameProps {
  state: Editing;
  change: (next: (now: Editing) => Partial<Editing>) => void;
  meta: FormBuilderMeta;
  /** What its server knows; missing for a form that does not exist yet. */
  form?: BuiltForm;
  /** What the last check of the server found. */
  found: readonly LintIssue[];
  /** Looks at it without changing it. */
  readOnly?: boolean;
  head: ReactNode;
  notice?: ReactNode;
  /** In place of the preview, such as the pages of a paper form. */
  beside?: ReactNode;
}

const NONE: readonly FormField[] = [];

const isClosed = ({ data }: SortItem) => data.block !== undefined;
const takes = (carried: SortItem, target: SortItem) =>
  carried.data.kind === 'section'
    ? target.data.kind === 'section'
    : target.data.kind !== 'palette' && !isClosed(target);

/** Where something was put down: the section, and the place in it. */
function targetOf(draft: FormDraft, { data }: SortItem): { section: string; index?: number } | undefined {
  if (data.kind === 'field') {
    const section = String(data.section ?? '');
    const index = fieldsOfSection(draft, section).findIndex(({ code }) => code === data.code);
    return { section, index: index < 0 ? undefined : index };
  }
  if (data.kind === 'drop') return { section: String(data.section) };
  return data.kind === 'section' ? { section: String(data.key) } : undefined;
}

/** The workbench: what can be added, the outline, the settings of what is selected, and the form as it will be. */
export function EditorFrame(props: EditorFrameProps) {
  const { state, change, meta, form, found, readOnly = false, head, notice, beside } = props;
  const { draft, selection, visit } = state;
  const prompt = usePrompt();
  const [isPlacing, setPlacing] = useState(false);
  const [previewValues, setPreviewValues] = useState<PreviewValues>();
  // Keys are answered at once; outline and preview follow when there is time.
  const seen = useDeferredValue(draft);
  const picked = useDeferredValue(selection);
  const name = useDeferredValue(state.name);
  const shownForm = useMemo(
    () => ({ formCode: form?.formCode, currentVersion: form?.currentVersion, name }),
    [form?.formCode, form?.currentVersion, name],
  );
  const published = form?.publishedFields ?? NONE;
  const live = form?.liveFields ?? NONE;

  const codes = useMemo(() => new Set(published.map(({ code }) => code)), [published]);
  const publishedOf = useCallback(
    (code: string) => published.find(field => field.code === code),
    [published],
  );
  const changes = useMemo(() => diffDraftFields(live, seen), [live, seen]);
  const marked = useMemo(
    () => (form?.currentVersion ? changes : { status: {}, removed: [] }),
    [changes, form?.currentVersion],
  );
  const issues = useMemo(
    () =>
      groupLintIssues({
        issues: [...found.filter(issue => !isSaidAtOnce(issue)), ...ruleIssues(seen)],
      }),
    [found, seen],
  );
  const { placements } = seen;
  const required = useMemo(
    () => placementBlockHints({ placements }, meta.blockTemplates, code => pointLabel(meta, code)).required,
    [placements, meta],
  );
  const blockRequiredBy = useCallback((code: string) => required[code] ?? [], [required]);

  const latest = useRef({ draft, selection, readOnly });
  useEffect(() => {
    latest.current = { draft, selection, readOnly };
  });

  /** The one way in which a screen changes the draft: by an operation of its model. */
  const apply = useCallback(
    (act: (draft: FormDraft, selection: EditorSelection, visit: number) => FormDraft | Partial<Editing>) => {
      if (latest.current.readOnly) return;
      change(now => {
        const next = act(now.draft, now.selection, now.visit);
        if ('placements' in next) return { draft: next };
        const isElsewhere = next.selection !== undefined && next.selection !== now.selection;
        return isElsewhere ? { visit: now.visit + 1, ...next } : next;
      });
    },
    [change],
  );
  const select = useCallback(
    (next: EditorSelection) => change(({ visit: before }) => ({ selection: next, visit: before + 1 })),
    [change],
  );
  const retired = useMemo(() => ({ retiredCodes: codes }), [codes]);

  const add = useCallback(
    (type: string, section?: string, atIndex?: number) =>
      apply((now, chosen) => {
        const selected = chosen?.kind === 'field' && now.fields.find(({ code }) => code === chosen.key);
        const own = chosen?.kind === 'section' ? chosen.key : undefined;
        const blocked = new Set(
          meta.standardBlocks.flatMap(({ code, sections }) =>
            now.blocks?.some(block => block.code === code) ? sections.map(({ key }) => key) : [],
          ),
        );
        const lastOpen = now.sections.findLast(({ key }) => !blocked.has(key))?.key;
        // Below the selected question; a standard block takes none.
        const after = selected
          ? fieldsOfSection(now, selected.section ?? '').indexOf(selected) + 1
          : undefined;
        const target = section ?? (selected ? selected.section : own) ?? lastOpen;
        const base = target ? { draft: now, key: target } : addSection(now);
        const place = section === undefined ? after : atIndex;
        const added = addField(base.draft, type, base.key, { ...retired, atIndex: place });
        return { draft: added.draft, selection: { kind: 'field', key: added.code } };
      }),
    [apply, meta.standardBlocks, retired],
  );
  const addHere = useCallback((type: string) => add(type), [add]);
  const addBlock = useCallback(
    (block: StandardBlockTemplate) => apply(now => addStandardBlock(now, block)),
    [apply],
  );
  const removeBlock = useCallback(
    (block: StandardBlockTemplate) =>
      apply(now => ({ draft: removeStandardBlock(now, block), selection: null })),
    [apply],
  );

  const handlers = useMemo((): OutlineHandlers => {
    const remove = async (code: string) => {
      const field = latest.current.draft.fields.find(each => each.code === code);
      if (!field || latest.current.readOnly) return;
      // A question that nobody has answered yet is quickly made again.
      const isSure =
        !codes.has(code) ||
        (await prompt.confirm({
          title: `Remove “${field.label}”?`,
          message: 'Old entries keep their answers. Its code is never used again.',
          confirmLabel: 'Remove',
          danger: true,
        }));
      if (isSure) apply(now => removeField(now, code));
    };
    return {
      onSelectSection: key => select({ kind: 'section', key }),
      onSelectField: key => select({ kind: 'field', key }),
      onDuplicateField: code =>
        apply(now => {
          const copy = duplicateField(now, code, retired);
          return { draft: copy.draft, selection: { kind: 'field', key: copy.code } };
        }),
      onRemoveField: code => void remove(code),
      onAddSection: () =>
        apply(now => {
          const added = addSection(now);
          return { draft: added.draft, selection: { kind: 'section', key: added.key } };
        }),
      onSelectBlock: key => select({ kind: 'block', key }),
      onSelectBlockField: (block, key) => select({ kind: 'blockField', key, block }),
      onToggleBlockMember: (block, code, isIncluded) =>
        apply(now => toggleBlockMember(now, block.code, code, isIncluded)),
      onRemoveBlock: removeBlock,
      blockRequiredBy,
    };
  }, [apply, select, prompt, codes, retired, removeBlock, blockRequiredBy]);

  const changeField = (code: string, patch: Partial<FormField>) =>
    apply((now, chosen, visit) => {
      const changed = updateField(now, code, patch, { ...retired, lockedCodes: codes });
      const isRenamed = changed.code !== code && chosen?.kind === 'field' && chosen.key === code;
      // The same question under another code: whoever types in its settings stays there.
      return isRenamed
        ? { draft: changed.draft, selection: { kind: 'field', key: changed.code }, visit }
        : changed.draft;
    });
  const dropSection = async (key: string) => {
    const section = draft.sections.find(each => each.key === key);
    const questions = fieldsOfSection(draft, key).length;
    const isSure = await prompt.confirm({
      title: `Remove “${section?.title || 'Untitled section'}”?`,
      message: `${counted(questions, 'field')} in it will be removed too.`,
      confirmLabel: 'Remove section',
      danger: true,
    });
    if (isSure) apply(now => ({ draft: removeSection(now, key), selection: null }));
  };

  const nameOf = useCallback(({ data }: SortItem): string => {
    const now = latest.current.draft;
    if (data.kind === 'palette') return fieldTypeName(String(data.type));
    if (data.kind === 'field') return now.fields.find(({ code }) => code === data.code)?.label || 'No label';
    const key = data.kind === 'drop' ? data.section : data.key;
    return now.sections.find(section => section.key === key)?.title || 'Untitled section';
  }, []);
  const drop = useCallback(
    (carried: SortItem, over: SortItem) => {
      const target = targetOf(latest.current.draft, over);
      if (!target) return;
      const { kind, type, code, key } = carried.data;
      if (kind === 'palette') add(String(type), target.section, target.index);
      else if (kind === 'section') apply(now => moveSection(now, String(key), target.section));
      else apply(now => moveField(now, String(code), target.section, target.index ?? Infinity));
    },
    [add, apply],
  );
  const followPreview = useCallback(
    (values: PreviewValues) => startTransition(() => setPreviewValues(values)),
    [],
  );

  return (
    <div className="fe-editor" data-read-only={readOnly || undefined}>
      <header>{head}</header>
      {notice}
      <div className="fe-desk">
        <Workbench
          nameOf={nameOf}
          takes={takes}
          readOnly={readOnly}
          meta={meta}
          issues={issues}
          handlers={handlers}
          onDrop={drop}
          onAdd={addHere}
          onAddBlock={addBlock}
          draft={seen}
          selection={picked}
          lockedCodes={codes}
          changes={marked}
        />
        <section className="fe-pane fe-settings" aria-label="Settings" inert={readOnly} key={visit}>
          <SettingsPanel
            selection={selection}
            draft={draft}
            meta={meta}
            issues={issues}
            publishedOf={publishedOf}
            previewValues={previewValues}
            blockRequiredBy={blockRequiredBy}
            form={{ ...state, formCode: form?.formCode }}
            lockedCodes={codes}
            retiredCodes={codes}
            onChangeField={changeField}
            onChangeSection={(key: string, patch: Partial<FormSection>) =>
              apply(now => updateSection(now, key, patch))
            }
            onRemoveSection={key => void dropSection(key)}
            onChangeForm={patch => apply(() => patch)}
            onRemoveBlock={removeBlock}
            onUpgradeBlock={block => apply(now => upgradeBlock(now, block))}
          />
        </section>
        <div className="fe-pane">
          {beside}
          <LiveDraftPreview
            formId={form?._id}
            draft={seen}
            form={shownForm}
            meta={meta}
            onValuesChange={followPreview}
          />
        </div>
        {isPlacing && (
          <div className="fe-places-panel" inert={readOnly}>
            <PlacementEditor
              draft={draft}
              meta={meta}
              issues={issues}
              onChange={next => apply(() => next)}
              onAddBlock={addBlock}
            />
          </div>
        )}
      </div>
      <PlacesBar draft={seen} meta={meta} issues={issues} open={isPlacing} onOpen={setPlacing} />
    </div>
  );
}

interface FormNameProps {
  name: string;
  onSelect: () => void;
}

/** The form's name; pressing it shows its settings. */
export const FormName = ({ name, onSelect }: FormNameProps) => (
  <h1>
    <UnstyledButton title="Name, description and category" onClick={onSelect}>
      {name || 'Untitled form'}
    </UnstyledButton>
  </h1>
);
