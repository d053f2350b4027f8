import { Button, TextInput } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { statusOf } from '#core/http/ApiError';
import { ActionError } from '#ui/data/ActionError';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { Awaited, screen } from '#ui/shell/screen';
import { DataTable } from '#ui/table/DataTable';
import { customFormsErrorText, departmentFormsApi } from '../services/customFormsService';
import { type CustomFormSummary, type FormBuilderMeta, isReviewDue } from '../services/formBuilding';
import { CustomFormsApiContext } from '../shared/customFormsApi';
import { ownFormColumns } from '../workspace/formColumns';

const FormEditor = screen(async () => (await import('../editor/FormEditor')).FormEditor);

interface DepartmentOwnFormsPanelProps {
  departmentId: string;
  /** Told which form is open: the editor needs the page for itself. */
  openId?: string;
  onOpen: (formId: string | undefined) => void;
}

const whoPublishes = ({ you, scope }: FormBuilderMeta) => {
  const rule = you.publishNeedsApproval
    ? 'Publishing sends the form to the facility Admin or the Super Admin to approve.'
    : 'You can publish them; a Department Admin’s publish goes to you for approval.';
  const count =
    scope?.departmentForms === undefined
      ? ''
      : ` ${scope.departmentForms} of ${scope.maxDepartmentForms} live forms.`;
  return `Forms built here appear only in this department. ${rule}${count}`;
};

/** "Surgery's", "Outpatients'". */
const ofDepartment = (name = 'Department') => (name.endsWith('s') ? `${name}'` : `${name}'s`);

/** The forms that a department builds for itself. */
export function DepartmentOwnFormsPanel({ departmentId, openId, onOpen }: DepartmentOwnFormsPanelProps) {
  const api = useMemo(() => departmentFormsApi(departmentId), [departmentId]);
  const prompt = usePrompt();
  const [name, setName] = useState<string>();
  const loaded = useLoaded({
    choice: [departmentId],
    load: async () => {
      const [meta, forms] = await Promise.all([api.meta(), api.list()]);
      return { meta, forms };
    },
  });
  const create = useAction((title: string) => api.create({ name: title }), {
    reload: loaded,
    done: 'Draft created',
    onDone: ({ _id }) => {
      setName(undefined);
      onOpen(_id);
    },
  });
  const review = useAction((form: CustomFormSummary) => api.markReviewed(form._id), {
    reload: loaded,
    done: 'Marked as reviewed',
  });
  const remove = useAction((form: CustomFormSummary) => api.remove(form._id), {
    reload: loaded,
    done: 'Draft deleted',
  });
  const { data, error } = loaded;
  if (!data && error && !loaded.loading)
    return [403, 404].includes(statusOf(error) ?? 0) ? null : (
      <LoadFailed
        what="The department's own forms could not be loaded."
        error={new Error(customFormsErrorText(error))}
        onRetry={loaded.reload}
      />
    );
  if (openId && data)
    return (
      <CustomFormsApiContext value={api}>
        <Awaited fallback={<p role="status">Loading…</p>}>
          <FormEditor
            formId={openId}
            meta={data.meta}
            onBack={() => {
              onOpen(undefined);
              void loaded.reload();
            }}
          />
        </Awaited>
      </CustomFormsApiContext>
    );
  const discard = async (form: CustomFormSummary) => {
    const isSure = await prompt.confirm({
      title: `Delete the draft “${form.name}”?`,
      message: 'It was never published.',
      confirmLabel: 'Delete draft',
      danger: true,
    });
    if (isSure) void remove.run(form);
  };
  const isNamed = (name ?? '').trim().length >= 2;
  return (
    <PageCard
      title={`${ofDepartment(data?.meta.scope?.departmentName)} own forms`}
      flush
      tools={
        name === undefined && (
          <Button
            size="xs"
            variant="default"
            leftSection={<IconPlus size={14} />}
            onClick={() => setName('')}
          >
            New form
          </Button>
        )
      }
    >
      {name !== undefined && (
        <form
          className="fd-new"
          onSubmit={event => {
            event.preventDefault();
            if (isNamed) void create.run(name.trim());
          }}
        >
          <TextInput
            aria-label="Form name"
            placeholder="Form name"
            autoFocus
            maxLength={120}
            value={name}
            onChange={event => setName(event.currentTarget.value)}
          />
          <Button type="submit" disabled={!isNamed} loading={create.busy}>
            Create
          </Button>
          <Button variant="default" disabled={create.busy} onClick={() => setName(undefined)}>
            Cancel
          </Button>
        </form>
      )}
      <ActionError of={create} />
      <ActionError of={review} />
      <ActionError of={remove} />
      <Loaded from={loaded}>
        {({ meta, forms }) => (
          <>
            <p className="fd-text">{whoPublishes(meta)}</p>
            <DataTable
              label="The department's own forms"
              rows={forms}
              columns={ownFormColumns}
              pageSize={10}
              onOpen={({ _id }) => onOpen(_id)}
              openLabel="Open"
              actions={form => [
                isReviewDue(form) && {
                  label: 'Mark reviewed',
                  disabled: review.busy,
                  onClick: () => void review.run(form),
                },
                !form.currentVersion && {
                  label: 'Delete draft…',
                  danger: true,
                  onClick: () => void discard(form),
                },
              ]}
              empty="No forms of this department yet."
            />
          </>
        )}
      </Loaded>
    </PageCard>
  );
}
