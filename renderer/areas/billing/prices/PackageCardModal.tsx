/*
 * Shows one service package read-only: its state, fixed price, description and the items it
 * includes. Everything comes from the package passed in, with no load of its own, so the card is
 * as current as the caller's copy. The price is the package's own field and is not added up from
 * the components.
 */
import { Button, Group, Table, Text } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { StateTag } from '#ui/badges/StateTag';
import { Dialog } from '#ui/dialogs/Dialog';
import type { ServicePackage } from '../services/packagesService';
import { PACKAGE_CATEGORIES } from '../vocabulary';

interface PackageCardModalProps {
  /**
   * Must carry a components array, even an empty one, as its length is read without a fallback. An
   * empty array shows a sentence in place of the table.
   */
  known: ServicePackage;
  onClose: () => void;
  /**
   * Leaving this out removes the Edit button, which is how a caller offers the card for viewing
   * only. The button calls it directly, without `leave` or onClose, so the caller has to put the
   * card away when editing starts.
   */
  onEdit?: () => void;
}

export function PackageCardModal({ known, onClose, onEdit }: PackageCardModalProps) {
  // An empty code or category label is dropped from the subtitle along with its dot, and a
  // component without a description still gets its row, with a dash beside the quantity.
  const { code, category, isActive, price, description, components } = known;
  return (
    <Dialog
      title={known.name}
      sub={
        <Group gap="xs">
          {[code, PACKAGE_CATEGORIES.label(category)].filter(Boolean).join(' · ')}
          <StateTag>{isActive ? 'Active' : 'Inactive'}</StateTag>
        </Group>
      }
      size={480}
      onClose={onClose}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave}>
            Close
          </Button>
          {onEdit && <Button onClick={onEdit}>Edit Package</Button>}
        </>
      )}
    >
      <Group justify="space-between" mb="sm">
        <Text size="sm">Fixed price</Text>
        <Text fz={22} fw={700}>
          {formatMoney(price)}
        </Text>
      </Group>
      {description && (
        <Text size="sm" mb="sm">
          {description}
        </Text>
      )}
      <Text size="sm" fw={600} mb={4}>
        Included ({components.length})
      </Text>
      {components.length === 0 ? (
        <Text size="sm" c="dimmed" mb="md">
          No itemised components recorded for this package.
        </Text>
      ) : (
        <Table mb="md">
          <Table.Thead>
            <Table.Tr>
              <Table.Th>Item</Table.Th>
              <Table.Th ta="right">Qty</Table.Th>
            </Table.Tr>
          </Table.Thead>
          <Table.Tbody>
            {components.map((component, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: components have no identity but their place
              <Table.Tr key={at}>
                <Table.Td>{component.description || '—'}</Table.Td>
                <Table.Td ta="right">{component.quantity}</Table.Td>
              </Table.Tr>
            ))}
          </Table.Tbody>
        </Table>
      )}
      <Text size="xs" c="dimmed" mb="md">
        Patients are billed the single fixed price above, whatever the bundle contains.
      </Text>
    </Dialog>
  );
}
