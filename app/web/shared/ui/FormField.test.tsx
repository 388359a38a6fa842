import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { FormField } from './FormField.tsx';
import { TextArea } from './TextArea.tsx';
import { TextField } from './TextField.tsx';

const texts = { hint: '用于服务确认', track: '', value: '123', onChange: vi.fn() };

test.each([
  ['a line', (error?: string) => <TextField title="电话" error={error} {...texts} />],
  ['a text', (error?: string) => <TextArea label="电话" longest={20} error={error} {...texts} />],
  [
    'a control without a name of its own',
    (error?: string) => (
      <FormField title="电话" hint={texts.hint} count="3/20" error={error}>
        <input aria-invalid={error !== undefined} />
      </FormField>
    ),
  ],
  [
    'the second of two',
    (error?: string) => (
      <FormField title="电话" error={error} hint={texts.hint} isGroup>
        {error && <input aria-label="区号" />}
        <input aria-label="电话" aria-invalid={error !== undefined} />
      </FormField>
    ),
  ],
])('%s is called by its title, and told with its hint, then with what is wrong', (_name, draw) => {
  const told = () => {
    const field = screen.getByRole('textbox', { name: '电话' });
    return document.getElementById(field.getAttribute('aria-describedby') ?? '')?.textContent;
  };
  const { rerender } = render(draw());
  expect(told()).toBe('用于服务确认');
  rerender(draw('至少 6 位'));
  expect(told()).toBe('至少 6 位');
});

test('whoever hears a form learns which fields must be filled in', () => {
  const draw = (required: boolean) => (
    <FormField title="预算" required={required} isGroup below={<input type="checkbox" aria-label="暂不定预算" />}>
      <input aria-label="预算" />
    </FormField>
  );
  const { rerender } = render(draw(true));
  expect(screen.getByRole('textbox').ariaRequired).toBe('true');
  rerender(draw(false));
  expect(screen.getByRole('textbox').ariaRequired).toBeNull();
});
