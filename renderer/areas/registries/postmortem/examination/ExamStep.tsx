/*
 * Draws the questions of an autopsy step from the section tables and hands each answer back
 * through the bind function that the caller passes in. StackedSections and SectionByChoice both go
 * down through Section and Group to Field, which reads a value from the part of the form that the
 * question belongs to and picks the input by its control. The form is not held here: a change goes
 * up through bind, and the new value comes back with the next props. The one piece of state is
 * which section stands open.
 */
import { Text, UnstyledButton } from '@mantine/core';
import { useState } from 'react';
import { DiagnosisCombobox } from '#areas/patients/shared/DiagnosisCombobox';
import { icd10CodeOf } from '#areas/patients/shared/diagnosis/diagnosisOption';
import { asNumber, asText, type Fields, recordsIn } from '#core/kit/answers';
import { dateOnly } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import {
  type AutopsyPhoto,
  collectPostmortemImages,
  type DeathRecordOfCase,
} from '../../services/postmortem';
import { AutopsyPhotoField, type PhotoContext } from './AutopsyPhotoField';
import {
  ExamDateField,
  type ExamFieldProps,
  ExamListField,
  ExamNumberField,
  ExamRowsField,
  ExamSelectField,
  ExamTextArea,
  ExamTextField,
  ExamYesNoField,
} from './ExamFields';
import { type AutopsyExamination, getAtPath, partIn } from './examinationForm';
import {
  type ExamField,
  type ExamGroup,
  type ExamSectionTable,
  fieldsOf,
  type PartKey,
  partOf,
} from './examinationTables';
import {
  type AssignedDoctor,
  AssistantsField,
  ExaminerField,
  LaboratoryField,
  LicenceField,
} from './PeopleFields';

/** Gives the change function of a part: called with a path and a value. */
export type Bind = (part: PartKey) => (path: string, value: unknown) => void;

export interface StepProps {
  form: AutopsyExamination;
  bind: Bind;
  readOnly: boolean;
  deathRecord?: DeathRecordOfCase;
  assignedDoctor?: AssignedDoctor;
  /** Left out where photos are only shown. */
  media?: PhotoContext;
}

interface FieldProps extends StepProps {
  section: ExamSectionTable;
  field: ExamField;
}

/**
 * Zero and false are answers: a weight of 0 or a "No" counts as filled, while an empty list, an
 * empty string, null and undefined do not.
 */
const isFilled = (value: unknown): boolean =>
  Array.isArray(value) ? value.length > 0 : value !== undefined && value !== null && value !== '';

/** A question that depends on another one is asked after "Yes" alone. */
const isAsked = (form: AutopsyExamination, section: ExamSectionTable, field: ExamField): boolean => {
  if (!field.when) return true;
  // The condition is itself a path. causeChangedByAutopsy is looked up in the root part, any other
  // one in the same part as the question that depends on it.
  const part = field.when === 'causeChangedByAutopsy' ? 'root' : partOf(section, field);
  // Compared with true itself, so a question that nobody has answered yet hides its followers just
  // as "No" does.
  return getAtPath(partIn(form, part), field.when) === true;
};

/** How much of a section somebody has filled in. */
function filledIn(form: AutopsyExamination, section: ExamSectionTable): [filled: number, of: number] {
  // Hidden questions count neither as filled nor as open, so the total moves with the answers: a
  // "Yes" that brings in one more question turns 4 of 4 into 4 of 5. Entries without a path hold
  // no answer and are left out.
  const asked = fieldsOf(section).filter(field => field.path && isAsked(form, section, field));
  const filled = asked.filter(field => isFilled(getAtPath(partIn(form, partOf(section, field)), field.path)));
  return [filled.length, asked.length];
}

/**
 * Cause and code are two fields of the root part, shown and changed as a pair. Read-only, a cause
 * without a code stands alone; while editing, the tag says that the code is lacking.
 */
function PrimaryCause({ form, bind, readOnly, field }: FieldProps) {
  const cause = asText(form.primaryCauseOfDeath);
  const code = asText(form.primaryCauseIcdCode);
  const change = bind('root');
  const chip = cause && (
    <Tag color={code ? 'info' : undefined}>{code ? `ICD-10 ${code}` : 'No ICD code'}</Tag>
  );
  if (readOnly)
    return (
      <div>
        <Text size="sm" fw={600}>
          {field.label}
        </Text>
        {cause || '—'} {code && chip}
      </div>
    );
  return (
    <div>
      <DiagnosisCombobox
        label={field.label}
        required
        placeholder="Search diagnoses (e.g. pulmonary embolism)"
        value={cause}
        onChange={(text, item) => {
          // Text of nothing but spaces is stored as null, other text as it was typed. The code is
          // written again with each change, from the item that comes with it, so the code of an
          // earlier choice does not simply stay beside a new cause.
          change('primaryCauseOfDeath', text.trim() ? text : null);
          change('primaryCauseIcdCode', icd10CodeOf(item));
        }}
      />
      {chip && <div className="pm-code">{chip}</div>}
    </div>
  );
}

function Field(props: FieldProps) {
  const { form, bind, readOnly, section, field, deathRecord, media } = props;
  const part = partOf(section, field);
  const data: Fields = partIn(form, part);
  const change = bind(part);
  const onChange = (path: string, value: unknown) => {
    change(path, value);
    // What was recorded before is the cause that the autopsy has changed.
    const { originalCauseOfDeath } = form.findings;
    // The copy is made only while the original cause is empty, so switching to "No" and back to
    // "Yes" does not overwrite what the doctor wrote there. It needs a bind of its own because the
    // original cause lies in findings, whatever part this question belongs to.
    if (
      path === 'causeChangedByAutopsy' &&
      value === true &&
      !originalCauseOfDeath &&
      deathRecord?.causeOfDeath
    )
      bind('findings')('originalCauseOfDeath', deathRecord.causeOfDeath);
  };
  // Most inputs differ only in a few extras, so the rest is gathered once. The mark for a required
  // answer is dropped in the read-only view, where nobody can fill the gap.
  const common: ExamFieldProps = {
    data,
    path: field.path,
    label: field.label,
    onChange,
    readOnly,
    required: field.required && !readOnly,
    shownLabel: field.short,
  };
  switch (field.control) {
    case 'text':
      return <ExamTextField {...common} placeholder={field.placeholder} />;
    case 'area':
      return <ExamTextArea {...common} placeholder={field.placeholder} minRows={field.minRows} />;
    case 'number':
      return <ExamNumberField {...common} unit={field.unit} usual={field.usual} />;
    case 'date':
      return <ExamDateField {...common} died={dateOnly(deathRecord?.dateOfDeath)} />;
    case 'time':
      return <ExamDateField {...common} type="time" />;
    case 'select':
      return <ExamSelectField {...common} options={field.options} />;
    case 'yesNo':
      return <ExamYesNoField {...common} />;
    case 'rows':
      return (
        <ExamRowsField
          {...common}
          columns={field.columns}
          addLabel={field.addLabel}
          emptyText={field.emptyText}
        />
      );
    case 'list':
      return <ExamListField {...common} placeholder={field.placeholder} addLabel={field.addLabel} />;
    // This control writes two values, name and licence, so it gets the data of the whole part and
    // the two-argument onChange instead of a single path.
    case 'examiner':
      return (
        <ExaminerField
          data={data}
          onChange={onChange}
          readOnly={readOnly}
          assignedDoctor={props.assignedDoctor}
        />
      );
    case 'licence':
      return <LicenceField {...common} assignedDoctor={props.assignedDoctor} />;
    case 'assistants':
      return <AssistantsField {...common} />;
    case 'laboratory':
      return <LaboratoryField {...common} />;
    case 'cause':
      return <PrimaryCause {...props} />;
    // Counted from the whole form at each drawing and not stored as an answer, so it follows the
    // photos of all parts that the collector looks at.
    case 'photoCount':
      return (
        <div>
          <Text size="sm" fw={600}>
            {field.label}
          </Text>
          {collectPostmortemImages(form).length}
        </div>
      );
    case 'photos': {
      // The place joins part and path, as in "internalExamination.thoracicCavity.heart.images". An
      // upload that ends after this field has left the screen uses it to find the list again, so
      // it has to remain a path from the top of the examination.
      const photos = getAtPath(data, field.path);
      return (
        <AutopsyPhotoField
          label={field.label}
          place={`${part}.${field.path}`}
          photos={recordsIn(photos) as unknown as AutopsyPhoto[]}
          regions={field.regions}
          readOnly={readOnly}
          media={media}
          onChange={next => onChange(field.path, next)}
        />
      );
    }
  }
}

/** The right lung is the heavier one: two swapped numbers would stand in a legal report. */
function sidesQuestion(form: AutopsyExamination): string {
  const { leftWeight, rightWeight } = (getAtPath(form.internalExamination, 'thoracicCavity.lungs') ??
    {}) as Fields;
  // Both numbers are needed: 420 left and 380 right brings the question, while equal weights or a
  // missing side give the empty string and no question.
  const [left, right] = [asNumber(leftWeight), asNumber(rightWeight)];
  return left !== undefined && right !== undefined && left > right
    ? 'The left lung is heavier than the right one. Are the sides right?'
    : '';
}

function Group({ group, section, ...props }: StepProps & { group: ExamGroup; section: ExamSectionTable }) {
  const shown = group.fields.filter(field => isAsked(props.form, section, field));
  // Also used as a map callback, so it takes the field alone. The label serves as the key for
  // entries that have no path.
  const draw = (field: ExamField) => (
    <div key={field.path || field.label} data-wide={field.wide || undefined}>
      <Field {...props} section={section} field={field} />
    </div>
  );
  if (!group.organ) return <div className="pm-fields">{shown.map(draw)}</div>;
  // For an organ the numbers move up beside its name and the photos go last; the other questions
  // keep the order of the table in between. A control must match just one of these groups, or it
  // would be drawn twice.
  const isHead = ({ control }: ExamField) => control === 'number';
  const isPhotos = ({ control }: ExamField) => control === 'photos';
  // Asked only while the numbers can still be changed. It is a hint and stops nothing: the weights
  // stay as entered.
  const question = group.organ === 'Lungs' && !props.readOnly && sidesQuestion(props.form);
  return (
    <section className="pm-organ" aria-label={group.organ}>
      <header>
        <h3>{group.organ}</h3>
        {shown.filter(isHead).map(field => (
          <div key={field.path} className="pm-weight">
            <Field {...props} section={section} field={field} />
          </div>
        ))}
      </header>
      {question && (
        <Text size="xs" c="orange.9" role="status" mb={6}>
          {question}
        </Text>
      )}
      <div className="pm-fields">{shown.filter(field => !isHead(field) && !isPhotos(field)).map(draw)}</div>
      {shown.filter(isPhotos).map(draw)}
    </section>
  );
}

function Section({ section, ...props }: StepProps & { section: ExamSectionTable }) {
  const { deathRecord } = props;
  // The title is compared word for word, so renaming that section in the tables would bring its
  // plain hint back. With "Sepsis" and "Natural" the line reads "Death record says: Sepsis ·
  // Natural"; without a manner the dot goes too.
  const recorded =
    section.title === 'Comparison with the death record' && deathRecord?.causeOfDeath
      ? `Death record says: ${[deathRecord.causeOfDeath, deathRecord.mannerOfDeath].filter(Boolean).join(' · ')}`
      : section.hint;
  return (
    <>
      {recorded && (
        <Text size="sm" c="gray.7">
          {recorded}
        </Text>
      )}
      {section.groups.map((group, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the groups of a section are always the same
        <Group key={index} {...props} section={section} group={group} />
      ))}
    </>
  );
}

/** All sections of a step, one below the other. */
export function StackedSections({
  sections,
  ...props
}: StepProps & { sections: readonly ExamSectionTable[] }) {
  return (
    <div className="pm-stack">
      {sections.map(section => (
        <section key={section.title} aria-label={section.title}>
          <h3>{section.title}</h3>
          <div className="pm-organs">
            <Section {...props} section={section} />
          </div>
        </section>
      ))}
    </div>
  );
}

/** A long step: its sections stand at the left, with how far each is, and one of them is open. */
export function SectionByChoice({
  sections,
  ...props
}: StepProps & { sections: readonly ExamSectionTable[] }) {
  // At least one section has to be passed. The title is what identifies a section here, so titles
  // must differ within a step.
  const [open, setOpen] = useState(sections[0]!.title);
  // When the list changes and the open title is no longer in it, the first section is shown. The
  // key below then builds the fields anew, so no input carries its inner state from one section to
  // another.
  const section = sections.find(each => each.title === open) ?? sections[0]!;
  return (
    <>
      <nav aria-label="Sections">
        {sections.map(each => {
          const [filled, of] = filledIn(props.form, each);
          return (
            <UnstyledButton
              key={each.title}
              aria-current={each === section || undefined}
              onClick={() => setOpen(each.title)}
            >
              {each.title}
              <small data-done={filled === of || undefined}>
                {filled === of ? 'filled in' : `${filled} of ${of}`}
              </small>
            </UnstyledButton>
          );
        })}
      </nav>
      <div className="pm-organs" key={section.title}>
        <Section {...props} section={section} />
      </div>
    </>
  );
}
