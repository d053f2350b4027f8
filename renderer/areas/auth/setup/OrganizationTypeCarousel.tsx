/*
 * Lets somebody pick a type of organisation from a ring of buttons with the chosen one in the
 * middle. The state is a single index into ORGANIZATION_TYPES, from which the places, the label
 * and the id handed on are derived. Clicking a button moves the index by its offset; Continue
 * reports the id, and nothing is reported before that.
 */
import { Button, Stack } from '@mantine/core';
import { useViewportSize } from '@mantine/hooks';
import { useState } from 'react';
import { ShellIcon } from '#ui/shell/icon';
import { AuthFrame } from '../shared/AuthFrame';
import { authImages } from '../shared/authImages';
import { TermsFooter } from '../shared/TermsFooter';
import { carouselPlaces, carouselSize, ORGANIZATION_TYPES, typeAt } from './organizationTypes';
import './setup.css';

interface OrganizationTypeCarouselProps {
  /**
   * An id that is missing or unknown starts the carousel at the first type.
   */
  initialOrgType?: string;
  onContinue: (typeId: string) => void;
  onBack: () => void;
}

/** The pictures beside the set-up of an organisation. */
export const SETUP_IMAGES = authImages(2, 1, 5, 4, 3);

/** The first step of a set-up: what kind of organisation it is. */
export function OrganizationTypeCarousel(props: OrganizationTypeCarouselProps) {
  const { initialOrgType, onContinue, onBack } = props;
  // findIndex gives -1 for no match, and Math.max lifts that to 0. The function runs on the first
  // render alone, so a later change of initialOrgType does not move the choice.
  const [selected, setSelected] = useState(() =>
    Math.max(
      0,
      ORGANIZATION_TYPES.findIndex(({ id }) => id === initialOrgType),
    ),
  );
  const { width } = useViewportSize();
  // useViewportSize reports 0 until it has measured, so the window's own width stands in and the
  // buttons do not start at the wrong size.
  const { items, icons } = carouselSize(width || window.innerWidth);
  // The index must stay within the list for this to hold. That is why a click goes through typeAt:
  // with the first type chosen, the button at offset -1 would otherwise ask for index -1.
  const { id, label } = ORGANIZATION_TYPES[selected]!;

  return (
    <AuthFrame
      title="Organization Setup"
      text="Setup your organization for members that may join later."
      images={SETUP_IMAGES}
    >
      <h2 className="setup-question">What's your role?</h2>
      <p className="setup-hint">Select your role to continue setup</p>
      <fieldset className="setup-carousel" aria-label="Type of organization">
        {carouselPlaces(selected).map(({ offset, type }) => {
          // Both sides mirror each other: offsets -2 and 2 give 2, which picks the same item and
          // icon size. The cast holds as long as carouselPlaces stays within two places of the
          // middle.
          const distance = Math.abs(offset) as 0 | 1 | 2;
          return (
            <button
              key={offset}
              type="button"
              className="setup-type"
              data-distance={distance}
              aria-pressed={offset === 0}
              aria-label={type.label}
              // The outer two show the same type, and the keys need only one way to it.
              tabIndex={offset === -2 ? -1 : undefined}
              style={{ width: items[distance], height: items[distance] }}
              onClick={() => setSelected(typeAt(selected + offset))}
            >
              <ShellIcon file={type.icon} size={icons[distance]} />
              {/* The one in the middle has its word below. */}
              {distance > 0 && <span className="setup-type-word">{type.label}</span>}
            </button>
          );
        })}
      </fieldset>
      <p className="setup-type-label" aria-live="polite">
        {label}
      </p>
      <Stack gap="xs">
        <Button size="md" onClick={() => onContinue(id)}>
          Continue
        </Button>
        <Button size="md" variant="default" onClick={onBack}>
          Back
        </Button>
      </Stack>
      <TermsFooter />
    </AuthFrame>
  );
}
