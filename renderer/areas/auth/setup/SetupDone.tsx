/*
 * Draws the closing screen of a set-up from what the caller supplies: pictures, steps, wording,
 * achievements and, beneath them, the buttons that lead on.
 */
import { IconCircleCheck } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { AuthFrame } from '../shared/AuthFrame';
import { SetupStepper } from './SetupStepper';
import './setup.css';

interface SetupDoneProps {
  images: readonly string[];
  /**
   * The stepper is placed at steps.length, one past the last index, so every step is ticked: with
   * four steps, indexes 0 to 3 are all below 4.
   */
  steps: readonly string[];
  pill: string;
  text: string;
  /**
   * The titles also serve as React keys, so no two may be the same.
   */
  done: readonly [title: string, text: string][];
  /** What else there is to say, and the way on. */
  children: ReactNode;
}

/** The last screen of every set-up. */
export function SetupDone({ images, steps, pill, text, done, children }: SetupDoneProps) {
  return (
    <AuthFrame wide images={images}>
      <SetupStepper steps={steps} at={steps.length} />
      <span className="setup-pill">
        <span aria-hidden="true">✨</span>
        {pill}
      </span>
      <h1 className="auth-title">Setup Completed Successfully!</h1>
      <p className="auth-text">{text}</p>
      <ul className="setup-done">
        {done.map(([title, detail]) => (
          <li key={title}>
            <IconCircleCheck size={22} aria-hidden="true" />
            <b>{title}</b>
            <span>{detail}</span>
          </li>
        ))}
      </ul>
      {children}
    </AuthFrame>
  );
}
