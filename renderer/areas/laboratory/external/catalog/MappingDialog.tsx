/*
 * Edits the standard code of one catalogue item in a draft and saves it as the item's mapping. Two
 * helpers work beside the form: one asks the server for a suggested code and puts it into the
 * draft, the other asks what the present code means. Both report in one shared line of text, and
 * neither saves anything; that happens only when the form is submitted.
 */
import { Button, Group, Text } from '@mantine/core';
import { IconBulb, IconListSearch } from '@tabler/icons-react';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import type { CatalogItem } from '../../services/externalDiagnosticsService';
import { providerCatalogService } from '../../services/providerCatalogService';
import { draftOf, mappingToSend, type TestDraft } from './catalogRules';
import { TestFields } from './TestFields';

interface MappingDialogProps {
  item: CatalogItem;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/** Gives a provider's test the standard code under which clinicians can order it. */
export function MappingDialog({ item, reload, onClose }: MappingDialogProps) {
  // The latest finding of either helper; a new one replaces the old.
  const [finding, setFinding] = useState('');
  const draft = useDraft<TestDraft, unknown>({
    first: draftOf(item),
    // A standard code is required here, unlike in the dialog that adds a test, because the mapping
    // is what makes the item orderable.
    check: ({ name, standardCode }) => ({
      ...(!name.trim() && { name: 'Test name is required' }),
      ...(!standardCode.trim() && { standardCode: 'Enter a standard code' }),
    }),
    // The original item goes along with the draft, as mappingToSend works from both.
    save: test => providerCatalogService.saveCatalogMapping(item.id, mappingToSend(test, item)),
    done: 'Mapping saved — item is now orderable',
    failed: 'Failed to save mapping',
    reload,
    onDone: onClose,
  });
  const suggest = useAction(
    async () => {
      const { standardSystem, standardCode, display, confidence, reason } =
        await providerCatalogService.getMappingSuggestion(item.id);
      // An answer without a code counts as a failure, so the draft keeps what was typed.
      if (!standardCode) throw new Error('There is no suggestion for this test.');
      // The system is replaced only when the suggestion names one; otherwise the one in the draft
      // stays.
      draft.change({ ...(standardSystem && { standardSystem }), standardCode });
      // Confidence is a fraction: 0.87 gives ", 87% sure". Without one the phrase is left out,
      // whereas 0 still reads "0% sure".
      const sure = confidence === undefined ? '' : `, ${Math.round(confidence * 100)}% sure`;
      // Without a display name the code itself is shown, and the trim removes the blank left by a
      // missing reason.
      setFinding(`Suggested: ${display ?? standardCode}${sure}. ${reason ?? ''}`.trim());
    },
    { done: false, failed: 'There is no suggestion for this test.' },
  );
  const lookUp = useAction(
    async () => {
      // Reads the draft as it stands, so a code can be looked up before it is saved.
      const { standardCode, standardSystem } = draft.values;
      const { display } = await providerCatalogService.classifyTerminologyCode(
        standardCode.trim(),
        standardSystem,
      );
      // The lookup may succeed without a display name; the text then ends in "is known".
      setFinding(`${standardSystem} ${standardCode.trim()} is ${display ?? 'known'}.`);
    },
    { done: false, failed: 'This code could not be looked up.' },
  );
  return (
    <FormDialog
      title="Map test"
      sub={`${item.name} · ${item.localCode}`}
      draft={draft}
      submit="Save mapping"
      onClose={onClose}
    >
      <TestFields draft={draft}>
        <ActionError of={suggest} />
        <ActionError of={lookUp} />
        <Group gap="xs">
          <Button
            variant="default"
            size="xs"
            leftSection={<IconBulb size={14} />}
            loading={suggest.busy}
            onClick={() => void suggest.run()}
          >
            Suggest a code
          </Button>
          <Button
            variant="default"
            size="xs"
            leftSection={<IconListSearch size={14} />}
            disabled={!draft.values.standardCode.trim()}
            loading={lookUp.busy}
            onClick={() => void lookUp.run()}
          >
            Look the code up
          </Button>
          {finding && (
            <Text size="sm" role="status">
              {finding}
            </Text>
          )}
        </Group>
      </TestFields>
    </FormDialog>
  );
}
