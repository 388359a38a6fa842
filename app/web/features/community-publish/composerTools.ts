import type { ReactNode } from 'react';
import type { ReferenceKind } from './communityPublishApi.ts';
import type { CommunityPublishController } from './communityPublishController.ts';
import type { Question } from './questions.ts';

/** What both modes of the composer can do beside writing. */
export interface ComposerTools {
  readonly controller: CommunityPublishController;
  readonly tabs: ReactNode;
  readonly ask: (question: Question) => void;
  readonly pickReference: (kind: ReferenceKind) => void;
  readonly pickPost: () => void;
  readonly addFiles: () => void;
}
