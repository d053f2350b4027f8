/*
 * Shows the catalogue of department templates and, for users with global scope, lets them create,
 * edit, retire or restore one. A single piece of state says which form is open, so at most one is
 * shown: a new template above the table, the others below their own row. Both editors are drafts
 * that need a reason, and a successful save closes the form and reloads the list. Other users get
 * the same table without its buttons.
 */
import { Button, Checkbox, Select, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { type DepartmentTemplate, departmentTemplate } from '#core/access/policyRecords';
import { departmentCatalogService } from '#core/access/policyServices';
import { StateTag } from '#ui/badges/StateTag';
import { useBannerDraft, useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { InlineForm } from '#ui/record/InlineForm';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { ConsoleViewProps } from '../levels/LevelAuthorityConsole';
import { LastChange } from '../shared/LastChange';
import { DEPARTMENT_CARE_SETTINGS } from '../vocabulary';
import {
  NEW_TEMPLATE,
  neededReason,
  REASON_MISSING,
  type TemplateForm,
  templateBody,
  templateForm,
} from './departmentRules';

/**
 * The value functions give plain data and the cell functions give what is drawn, for the columns
 * where the two differ.
 */
const columns: Column<DepartmentTemplate>[] = [
  {
    id: 'name',
    title: 'Department',
    // The plain name stands for the row here, without the code and the support mark that the cell
    // adds.
    value: row => row.name,
    cell: ({ name, code, isSupport }) => (
      <CellLines>
        <b>{name}</b>
        <small>
          {code}
          {isSupport && ' · support'}
        </small>
      </CellLines>
    ),
  },
  { id: 'category', title: 'Category', value: row => row.category },
  { id: 'careSetting', title: 'Care setting', value: row => row.careSetting },
  { id: 'needs', title: 'Needs features', value: row => row.dependsOnFeatures.join(', ') },
  {
    id: 'status',
    title: 'Status',
    // The raw flag is the value; the words Active and Retired exist only in the cell.
    value: row => row.isActive,
    cell: row => <StateTag>{row.isActive ? 'Active' : 'Retired'}</StateTag>,
  },
];

/**
 * Scope decides which buttons are offered; the two setters feed the console's shared banners.
 */
type PanelProps = Pick<ConsoleViewProps, 'scope' | 'setError' | 'setNotice'>;

/** Every department that a facility can run. */
export function DepartmentTemplatesPanel({ scope, setError, setNotice }: PanelProps) {
  // Undefined means nothing is open, 'new' the creation form, and an object one row's form.
  // Opening one replaces the other, so two drafts are never shown together.
  const [open, setOpen] = useState<{ code: string; form: 'edit' | 'state' } | 'new'>();
  // The service function is handed over bare, so it must not count on being called as a method of
  // departmentCatalogService.
  const templates = useBannerLoad(setError, { load: departmentCatalogService.listTemplates });
  const close = () => setOpen(undefined);
  // Spread into every editor, so all three uses close and refresh in the same way.
  const shared = {
    setError,
    setNotice,
    onClose: close,
    // The form closes at once and the reload isn't waited for, so the table may show the former
    // values for a moment.
    onSaved: () => {
      close();
      void templates.reload();
    },
  };
  // Called for the rows of the table; only the row whose code matches the open one gets a form,
  // the rest get null.
  const below = (template: DepartmentTemplate) => {
    // Testing for 'new' first also narrows the type, so that open.code can be read.
    if (!open || open === 'new' || open.code !== template.code) return null;
    // The key ties a draft to its template. Without it React could keep the typed text when
    // another template takes the same place.
    return open.form === 'edit' ? (
      <TemplateEditor key={template.code} template={template} {...shared} />
    ) : (
      <StateEditor key={template.code} template={template} {...shared} />
    );
  };
  return (
    <>
      <p className="la-note">
        Templates define every department a facility can run. They apply to every country, so only a global
        Platform Admin can change them. Retiring a template is refused while any facility still has patients
        in it.
      </p>
      {open === 'new' && (
        <PageCard title="New template">
          <TemplateEditor {...shared} />
        </PageCard>
      )}
      <PageCard
        title="Templates"
        flush
        tools={scope.global && open !== 'new' && <Button onClick={() => setOpen('new')}>New template</Button>}
      >
        <Loaded from={templates} failed="The department templates could not be loaded.">
          {rows => (
            <DataTable
              label="Department templates"
              rows={rows}
              columns={columns}
              rowKey={row => row.code}
              people
              openKey={open === 'new' ? undefined : open?.code}
              next={
                scope.global
                  ? row => ({ label: 'Edit', onClick: () => setOpen({ code: row.code, form: 'edit' }) })
                  : undefined
              }
              actions={
                scope.global
                  ? row => [
                      {
                        label: row.isActive ? 'Retire' : 'Restore',
                        danger: row.isActive,
                        // Retire and Restore share this form, which works out the direction from
                        // the template's present isActive.
                        onClick: () => setOpen({ code: row.code, form: 'state' }),
                      },
                    ]
                  : undefined
              }
              below={below}
            />
          )}
        </Loaded>
      </PageCard>
    </>
  );
}

interface EditorProps extends Pick<PanelProps, 'setError' | 'setNotice'> {
  /**
   * Absent when creating. The editor takes its starting values, its fields, its service call and
   * its button text from that.
   */
  template?: DepartmentTemplate;
  onClose: () => void;
  /**
   * Called once a save has succeeded; the panel then closes the form itself, so an editor needn't
   * call onClose as well.
   */
  onSaved: () => void;
}

/**
 * One form serves both creating and editing. Code and tiers are offered only on creation;
 * afterwards the code serves as the key for the update.
 */
function TemplateEditor({ template, setError, setNotice, onClose, onSaved }: EditorProps) {
  const draft = useBannerDraft<TemplateForm>(
    { setError, setNotice },
    {
      first: template ? templateForm(template) : NEW_TEMPLATE,
      // Spaces at the ends don't count: "  ok " has two characters and is refused, "new" has three
      // and passes. An empty object means there is nothing to complain about.
      check: ({ reason }) => (reason.trim().length < 3 ? { reason: REASON_MISSING } : {}),
      save: async form => {
        // Built once for both branches, so the common fields are turned into a request in the same
        // way for create and update.
        const body = templateBody(form);
        const reason = neededReason(form.reason);
        // This branch returns, so the code and tier handling below runs for new templates only.
        if (template) {
          const answer = await departmentCatalogService.updateTemplate(template.code, body, reason);
          // The prefix is read from the server's answer, not from the form, because the two can
          // differ. If the form is emptied while the answer still holds SPM, the message says that
          // SPM stays.
          const { registrationPrefix: kept } = departmentTemplate.written(answer);
          // An emptied prefix is never sent, so the server may go on with the one it has.
          return kept && !body.registrationPrefix
            ? `${body.name} saved. Its registration prefix ${kept} stays.`
            : `${body.name} saved.`;
        }
        // Codes are put in one form before they are sent: " sports_medicine " becomes
        // "SPORTS_MEDICINE". The message uses that form too, so it shows the code that was sent.
        const code = form.code.trim().toUpperCase();
        // Two strings of at most seven characters, one place for each tier from 1 to 7, made of I,
        // O or - as the field labels say.
        const tiers = { clinic: form.clinic, hospital: form.hospital };
        await departmentCatalogService.createTemplate({ code, ...body, tiers }, reason);
        return `Template ${code} created.`;
      },
      meanwhile: template && {
        // Reads the template afresh in the same shape as the draft, so the two can be compared
        // field by field. There is no read for a single template here, so the whole list is
        // fetched and searched by code. If the code is no longer found, the result is undefined. A
        // new template has nothing to compare with and passes no reader.
        read: async () => {
          const all = await departmentCatalogService.listTemplates();
          const now = all.find(({ code }) => code === template.code);
          return now && templateForm(now);
        },
      },
      onDone: onSaved,
    },
  );
  // The draft supplies value, change handler and errors through field() and tick(); the names
  // given there must be keys of TemplateForm.
  return (
    <InlineForm draft={draft} submit={template ? 'Save' : 'Create template'} onClose={onClose}>
      <div className="la-stack">
        <LastChange of={template} />
        <div className="la-row">
          {!template && <TextInput label="Code" placeholder="SPORTS_MEDICINE" {...draft.field('code')} />}
          <TextInput label="Name" className="la-wide" {...draft.field('name')} />
          <TextInput label="Category" placeholder="Medical" {...draft.field('category')} />
          <Select
            label="Care setting"
            data={[...DEPARTMENT_CARE_SETTINGS]}
            allowDeselect={false}
            {...draft.field('careSetting')}
          />
        </div>
        <div className="la-row">
          <TextInput
            label="Needs features (comma-separated keys)"
            placeholder="opd, specialist_opd"
            className="la-wide"
            {...draft.field('dependsOnFeatures')}
          />
          <TextInput
            label="Default intake forms (comma-separated)"
            className="la-wide"
            {...draft.field('defaultIntakeForms')}
          />
        </div>
        <div className="la-row">
          <TextInput label="Workspace module" {...draft.field('specialtyModule')} />
          <TextInput label="Registration prefix" placeholder="SPM" {...draft.field('registrationPrefix')} />
          {!template && (
            <>
              <TextInput label="Clinic tiers 1–7 (I / O / -)" maxLength={7} {...draft.field('clinic')} />
              <TextInput label="Hospital tiers 1–7 (I / O / -)" maxLength={7} {...draft.field('hospital')} />
            </>
          )}
        </div>
        <Checkbox
          label="Support department (doesn't count towards a clinic's limit)"
          {...draft.tick('isSupport')}
        />
        <Textarea
          label="Reason"
          withAsterisk
          placeholder="Reason (recorded in the audit log)"
          autosize
          minRows={2}
          mb="sm"
          {...draft.field('reason')}
        />
      </div>
    </InlineForm>
  );
}

/** Retires a template everywhere, or lets facilities use it again. */
function StateEditor({
  template,
  setError,
  setNotice,
  onClose,
  onSaved,
}: EditorProps & { template: DepartmentTemplate }) {
  // The isActive of the template as it was loaded; the request, the button, the text and the final
  // message all turn on it.
  const { code, name, isActive } = template;
  const draft = useBannerDraft(
    { setError, setNotice },
    {
      first: { reason: '' },
      // The same rule for a reason as in the template editor: at least three characters after
      // trimming.
      check: ({ reason }) => (reason.trim().length < 3 ? { reason: REASON_MISSING } : {}),
      save: async ({ reason }) => {
        // Sends nothing but the flipped flag and the reason, so the template's other fields aren't
        // part of this update. An active template sends isActive false.
        await departmentCatalogService.updateTemplate(code, { isActive: !isActive }, neededReason(reason));
        // Here isActive is still the state before the save, so true means that the template has
        // just been retired.
        return isActive ? `${name} retired.` : `${name} restored.`;
      },
      onDone: onSaved,
    },
  );
  return (
    <InlineForm draft={draft} submit={isActive ? 'Retire template' : 'Restore template'} onClose={onClose}>
      <p>
        {isActive
          ? `Retiring ${name} switches it off at every facility that runs it, and it can no longer be switched on.`
          : `Restoring ${name} lets facilities switch it on again where their level allows.`}
      </p>
      <LastChange of={template} />
      <Textarea
        label="Reason"
        withAsterisk
        placeholder="Reason (recorded in the audit log)"
        autosize
        minRows={2}
        my="sm"
        {...draft.field('reason')}
      />
    </InlineForm>
  );
}
