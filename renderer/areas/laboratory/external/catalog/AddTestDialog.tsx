/*
 * Collects one new test in a draft and sends it to the provider's catalogue through the same sync
 * call as a file import, as a list of one. The draft checks the fields, runs the save, and is
 * given the reload and the closing for afterwards.
 */
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { providerCatalogService } from '../../services/providerCatalogService';
import { NEW_CATALOG_TEST_DEFAULTS, type TestDraft, testToSend } from './catalogRules';
import { TestFields } from './TestFields';

interface AddTestDialogProps {
  provider: { id: string; name?: string };
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/** One more test that a provider offers. */
export function AddTestDialog({ provider, reload, onClose }: AddTestDialogProps) {
  const both = 'Local code and test name are required';
  const draft = useDraft<TestDraft, unknown>({
    first: NEW_CATALOG_TEST_DEFAULTS,
    // Each blank field gets the shared message under its own key; blanks alone count as empty. An
    // empty object means that nothing is wrong.
    check: ({ localCode, name }) => ({
      ...(!localCode.trim() && { localCode: both }),
      ...(!name.trim() && { name: both }),
    }),
    async save(test) {
      await providerCatalogService.syncProviderCatalog(provider.id, [testToSend(test)]);
      // The trimmed name is what the done message below receives.
      return test.name.trim();
    },
    done: name => `Added “${name}” — map its code to make it orderable`,
    failed: 'Failed to add test',
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog title="Add test" sub={provider.name} draft={draft} submit="Add test" onClose={onClose}>
      <TestFields draft={draft} withCode />
    </FormDialog>
  );
}
