/*
 * A form dialog that creates a service package, or edits one when `known` is given. The package
 * becomes a draft through `packageDraftOf`, `useDraft` holds the form values, and the inputs read
 * and write them through `field` and `change`. Saving checks the draft with `checkPackage` and
 * sends what `packageBody` builds. The component rows are one array in the draft, so adding,
 * changing or removing a row replaces the whole array.
 */
import { ActionIcon, Button, Input, Select, SimpleGrid, TextInput } from '@mantine/core';
import { IconX } from '@tabler/icons-react';
import { useState } from 'react';
import { formatMoney } from '#core/display/money';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { packagesService, type ServicePackage } from '../services/packagesService';
import { PACKAGE_CATEGORIES } from '../vocabulary';
import {
  type ComponentDraft,
  checkPackage,
  emptyComponent,
  includedText,
  packageBody,
  packageDraftOf,
} from './packageRules';
import './prices.css';
import { NumberField } from '#ui/inputs/NumberField';

interface PackageEditorModalProps {
  /** Left out for a new one. */
  known?: ServicePackage;
  onClose: () => void;
  onSuccess: () => void;
}

export function PackageEditorModal({ known, onClose, onSuccess }: PackageEditorModalProps) {
  // The initializer runs on the first render only, so the starting draft stays the same object
  // while the dialog is mounted, even if the parent passes another `known` later.
  const [first] = useState(() => packageDraftOf(known));
  const draft = useDraft({
    first,
    check: checkPackage,
    // `!known` tells `packageBody` that the package is new: only then is a typed code sent, and a
    // blank description left out instead of sent as an empty string.
    save: form => {
      const body = packageBody(form, !known);
      return known ? packagesService.updatePackage(known.id, body) : packagesService.createPackage(body);
    },
    meanwhile: known && {
      // Reads the package again as it stands on the server, by searching the full list for its id.
      // The result is undefined if the id is no longer listed. A new package has nothing to read,
      // so `meanwhile` is undefined for it.
      read: async () => {
        const now = (await packagesService.listPackages()).find(({ id }) => id === known.id);
        return now && packageDraftOf(now);
      },
      parts: [
        { label: 'Category', fields: ['category'], text: form => PACKAGE_CATEGORIES.label(form.category) },
        { label: 'Fixed Price', fields: ['price'], text: form => formatMoney(form.price) },
        { label: "What's included", fields: ['components'], text: includedText },
      ],
    },
    done: known ? 'Package updated.' : 'Package created.',
    failed: 'Failed to save package.',
    onDone: onSuccess,
  });
  const { field, values, change } = draft;
  const { components } = values;
  // Copies only the row at this index and keeps the other row objects as they are. The remove
  // button depends on that, because it finds its row by object identity and not by key or text.
  const set = (at: number, changes: Partial<ComponentDraft>) =>
    change({ components: components.map((each, index) => (index === at ? { ...each, ...changes } : each)) });
  // One above the highest key in use, so a new row never shares a React key with a present one.
  // Keys 0 and 2, left after removing 1, give 3, where the row count would give 2 again. With no
  // rows, the -1 makes the first key 0.
  const nextKey = Math.max(-1, ...components.map(({ key }) => key)) + 1;
  return (
    <FormDialog
      title={known ? 'Edit Package' : 'New Service Package'}
      size={600}
      draft={draft}
      submit={known ? 'Save Changes' : 'Create Package'}
      onClose={onClose}
    >
      <TextInput
        label="Package Name"
        withAsterisk
        placeholder="e.g. Normal Delivery Package"
        mb="md"
        {...field('name')}
      />
      <SimpleGrid cols={2} mb="md">
        <TextInput
          label="Code"
          placeholder="auto if blank"
          disabled={known !== undefined}
          {...field('code')}
        />
        <Select
          label="Category"
          allowDeselect={false}
          data={PACKAGE_CATEGORIES.options}
          {...field('category')}
        />
      </SimpleGrid>
      <MoneyInput
        label="Fixed Price"
        description="Patients are billed this single price regardless of what the bundle contains."
        withAsterisk
        mb="md"
        {...field('price')}
      />
      <TextInput label="Description" placeholder="Optional summary" mb="md" {...field('description')} />
      <Input.Wrapper label="What's included (for the receipt)" labelElement="div">
        <div className="bl-components">
          {components.map((component, at) => (
            <div key={component.key} className="bl-component">
              <TextInput
                aria-label={`Component ${at + 1}`}
                placeholder="e.g. Delivery room fee"
                value={component.description}
                onChange={event => set(at, { description: event.currentTarget.value })}
              />
              <NumberField
                aria-label={`Quantity of component ${at + 1}`}
                placeholder="Qty"
                min={1}
                value={component.quantity}
                onChange={quantity => set(at, { quantity })}
              />
              <ActionIcon
                aria-label={`Remove component ${at + 1}`}
                onClick={() => change({ components: components.filter(each => each !== component) })}
              >
                <IconX size={16} />
              </ActionIcon>
            </div>
          ))}
          <div>
            <Button
              variant="default"
              size="xs"
              onClick={() => change({ components: [...components, emptyComponent(nextKey)] })}
            >
              + Add component
            </Button>
          </div>
        </div>
      </Input.Wrapper>
    </FormDialog>
  );
}
