/*
 * A dialog for choosing one active service package. The packages are loaded once through
 * `useLoaded`, narrowed in memory by the search text, and shown as buttons with name, code,
 * included items and price. A click hands the whole package to `onSelect`.
 */
import { Button, Text, TextInput, UnstyledButton } from '@mantine/core';
import { useState } from 'react';
import { formatMoney } from '#core/display/money';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { packagesService, type ServicePackage } from '../services/packagesService';
import { fitsSearch } from './packageRules';
import './prices.css';

interface PackagePickerModalProps {
  /**
   * A click on a package calls only this and not `onClose`, so the caller must close the dialog
   * after a choice.
   */
  onSelect: (chosen: ServicePackage) => void;
  onClose: () => void;
}

/** Adds several services at one price as one line. */
export function PackagePickerModal({ onSelect, onClose }: PackagePickerModalProps) {
  const [search, setSearch] = useState('');
  const packages = useLoaded({
    // Inactive packages are dropped while loading, before `Loaded` sees the rows. A list that
    // holds only inactive packages therefore counts as empty, and no search can bring one up.
    load: async signal => (await packagesService.listPackages(signal)).filter(each => each.isActive),
    changes: ['service-packages'],
  });
  const none = (
    <Text size="sm" c="dimmed" py="md">
      No active packages. Create one under the <b>Packages</b> tab first.
    </Text>
  );
  return (
    <Dialog
      title="Add a Package"
      size={520}
      onClose={onClose}
      foot={leave => (
        <Button variant="default" onClick={leave}>
          Close
        </Button>
      )}
    >
      <TextInput
        aria-label="Search packages"
        placeholder="Search packages…"
        data-autofocus
        mb="sm"
        value={search}
        onChange={event => setSearch(event.currentTarget.value)}
      />
      <Loaded from={packages} failed="The packages could not be loaded." empty={none}>
        {rows => {
          // Filters the rows already loaded, so typing sends no request. A blank search matches
          // every row, because an empty text is contained in any name.
          const found = rows.filter(each => fitsSearch(each, search));
          return (
            <div className="bl-packages">
              {found.length === 0 && none}
              {found.map(each => (
                <UnstyledButton key={each.id} className="bl-package" onClick={() => onSelect(each)}>
                  <span>
                    <b>{each.name}</b>
                    <small>{each.code}</small>
                    {each.components.length > 0 && (
                      <small>
                        Includes:{' '}
                        {each.components
                          .map(component => component.description)
                          .filter(Boolean)
                          .join(', ')}
                      </small>
                    )}
                  </span>
                  <b>{formatMoney(each.price)}</b>
                </UnstyledButton>
              ))}
            </div>
          );
        }}
      </Loaded>
    </Dialog>
  );
}
