import type { ComponentProps } from 'react';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';

/** One of the ways on from what the account holds. `track`: the end of its element code. */
export const SmallButton = ({ look = '', track, ...button }: ComponentProps<typeof CommandButton>) => (
  <CommandButton {...button} look={`is-small ${look}`} track={`pages/TaskPublishPages.${track}`} />
);
