/*
 * Shows one picture at a time, moving on by timer or by a pressed dot, and stores the file name of
 * each one shown. A new carousel starts from that name, so lists in a different order still
 * continue with the same picture.
 */
import { useEffect, useRef, useState } from 'react';
import {
  DEFAULT_AUTH_IMAGES,
  fileNameOf,
  pictureAddress,
  rememberedIndex,
  rememberPicture,
} from './authImages';
import './carousel.css';

const SHOWN_MS = 3_500;
const GUARD_MS = 500;

/** The pictures beside sign-in and set-up; the next screen goes on with the one last shown. */
export function AuthImageCarousel({ images = DEFAULT_AUTH_IMAGES }: { images?: readonly string[] }) {
  const [index, setIndex] = useState(() => rememberedIndex(images));
  const [restarts, setRestarts] = useState(0);
  // A ref, since changing the guard needs no new drawing.
  const guardedUntil = useRef(0);
  // If a shorter list arrives, an index past its end falls back to the first picture.
  const shown = index < images.length ? index : 0;
  const current = images[shown];

  useEffect(() => {
    if (current) rememberPicture(fileNameOf(current));
  }, [current]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a pressed dot starts the time anew
  useEffect(() => {
    // After the last of five pictures, (4 + 1) % 5 leads back to 0.
    const timer = setInterval(() => setIndex(before => (before + 1) % images.length), SHOWN_MS);
    return () => clearInterval(timer);
  }, [images.length, restarts]);

  const choose = (next: number) => {
    const now = performance.now();
    // A press accepted at 1000 ms blocks others until 1500 ms. An ignored press leaves the timer
    // alone, and the timer's own moves set no guard.
    if (next === shown || now < guardedUntil.current) return;
    guardedUntil.current = now + GUARD_MS;
    setIndex(next);
    // The count is never shown; changing it makes the effect replace its timer, so the chosen
    // picture gets its full time.
    setRestarts(count => count + 1);
  };

  return (
    <aside className="auth-pictures">
      {images.map((image, position) => (
        <img
          key={image}
          className="auth-picture"
          src={pictureAddress(image)}
          alt={`Velto slide ${position + 1}`}
          aria-hidden={position !== shown}
          data-active={position === shown || undefined}
        />
      ))}
      <div className="auth-shade" />
      <div className="auth-dots">
        {images.map((image, position) => (
          <button
            key={image}
            type="button"
            className="auth-dot"
            aria-label={`Go to slide ${position + 1}`}
            aria-current={position === shown}
            data-active={position === shown || undefined}
            onClick={() => choose(position)}
          />
        ))}
      </div>
    </aside>
  );
}
