/*
 * Builds the complete form from a draft: its own questions, those of its standard blocks and the
 * details that the record fills in. The blocks are worked out first, because both the sections and
 * the fields of the result draw on them. Apart from a cache of the draft's own questions nothing
 * is kept between calls, and the draft is not changed.
 */
import { blockFields, codesLeftOff, type StandardBlockTemplate, sectionOfBlock } from './formBlocks';
import type { ClinicalFormDefinition, FormField, FormSection } from './formDefinition';
import type { FormDraft } from './formPlaces';

/** What the head of every form shows already. */
const IN_THE_HEAD = new Set(['std_patient_name', 'std_patient_id', 'std_hospital_number']);

/** The same record for the same question, so that a preview draws only what has changed. */
const asked = new WeakMap<FormField, FormField>();
function askedField(field: FormField): FormField {
  // The later members win over the copied ones, so any other binding of the draft's field is
  // replaced. A field edited in place would still give its old record.
  const known = asked.get(field) ?? {
    ...field,
    required: field.required === true,
    binding: { kind: 'payload' },
  };
  asked.set(field, known);
  return known;
}

interface DefinitionParts {
  formCode?: string;
  name?: string;
  version?: number;
  /** What the record fills in on every form. */
  coreBlock?: StandardBlockTemplate;
  blocks?: readonly StandardBlockTemplate[];
}

const HEAD: FormSection = { key: 'patient_identification', title: 'Patient Identification Reference' };

/** A draft as the form that it will be: for the preview, and for whoever publishes it. */
export function draftToDefinition(
  draft: FormDraft,
  {
    formCode = 'CF_DRAFT',
    name = 'Untitled form',
    version = 1,
    coreBlock,
    blocks = [],
  }: DefinitionParts = {},
): ClinicalFormDefinition {
  const placed = (draft.blocks ?? []).flatMap(reference => {
    const block = blocks.find(({ code }) => code === reference.code);
    // A block that is not in the list is left out without a word; telling the author is up to
    // `checkDraft`.
    if (!block) return [];
    const { key, title, note } = sectionOfBlock(block);
    const fields = blockFields(block, reference.version);
    const off = codesLeftOff(fields, reference.optionalOff);
    return [
      {
        section: { key, title, ...(note && { note }), locked: true },
        fields: fields
          .filter(({ code }) => !off.has(code))
          .map((field, place): FormField => ({ order: place + 1, ...field, section: key, locked: true })),
      },
    ];
  });
  // A block's section that the draft lists keeps its position there but takes title, note and lock
  // from the block. Those not listed follow after the draft's own.
  const ofBlock = new Map(placed.map(({ section }) => [section.key, section]));
  const own = draft.sections.map(section => ofBlock.get(section.key) ?? section);
  const known = new Set(own.map(({ key }) => key));
  const core = (coreBlock?.fields ?? []).filter(({ code }) => !IN_THE_HEAD.has(code));
  return {
    formCode,
    version,
    formName: name,
    source: 'custom',
    sections: [
      HEAD,
      ...own,
      ...placed.flatMap(({ section }) => (known.has(section.key) ? [] : [section])),
      ...(core.length > 0 ? [{ key: 'std_form_core', title: 'Record details', locked: true }] : []),
    ],
    fields: [
      ...draft.fields.map(askedField),
      ...placed.flatMap(({ fields }) => fields),
      ...core.map(
        ({ code, label }, place): FormField => ({
          code,
          label,
          type: 'text',
          required: false,
          section: 'std_form_core',
          order: place + 1,
          binding: { kind: 'derived', source: code, readOnly: true },
        }),
      ),
    ],
  };
}
