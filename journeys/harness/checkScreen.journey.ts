import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { checkScreen } from './checkScreen.ts';
import { journey } from './journey.ts';

const pageOf = (body: string) => `<!doctype html><html lang="zh-CN"><title>样张</title><link rel="icon" href="data:,">
  <style>body { margin: 0; font-size: 14px } button { padding: 6px } :focus-visible { outline: 2px solid blue }
    #lively:hover { background: navy }</style>
  <main>${body}</main></html>`;

/** All of the client is there, so that none of it still begins in the page that takes its place. */
async function openSheet(openWindow: (path: string) => Promise<Page>): Promise<Page> {
  const page = await openWindow('/login');
  await page.getByRole('textbox').first().waitFor();
  return page;
}

journey('the screen check names each fault and where it shows', async ({ openWindow }) => {
  const page = await openSheet(openWindow);
  await page.setContent(
    pageOf(`
      <p id="pale" style="color: #bbb">太浅</p>
      <p id="small" style="font-size: 11px">太小</p>
      <p id="wide" style="width: 1000px">太宽</p>
      <div id="frame" style="width: 60px; overflow: hidden"><p id="clipped" style="width: 200px">一行被截断的字</p></div>
      <div id="shelf" style="height: 20px; overflow: hidden"><button id="sunk" style="margin-top: 15px">提交</button></div>
      <button id="skipped" tabindex="-1">跳过</button>
      <button id="unmarked" style="outline: none">无焦点</button>
      <button id="lively" disabled>还不能点</button>
      <section class="record-next"><button class="tv-button is-primary">验收</button></section>
      <button id="rival" class="tv-button is-primary">归档</button>
      <div id="nameless" tabindex="0">可以滚动</div>
      <ul><li><p id="first">一</p><button aria-describedby="first">打开</button><button>删除</button></li>
        <li><p id="second">二</p><button aria-describedby="second">打开</button><button>删除</button></li></ul>`),
  );
  const report = await checkScreen(page, 'faulty').then(String, (error: Error) => error.message);
  expect(report.split('\n')).toEqual([
    'The screen "faulty" has faults:',
    '- button#lively "还不能点" is disabled and looks alive (under the pointer)',
    expect.stringMatching(/^- p#pale "太浅": Element has insufficient color contrast of 1\.91 .*\[color-contrast\] \(everywhere\)$/),
    '- p#small "太小" has text of 11 px (everywhere)',
    '- p#clipped "一行被截断的字" is cut off sideways by div#frame "一行被截断的字" (everywhere)',
    '- button#sunk "提交" is cut off in height by div#shelf "提交" (everywhere)',
    '- button#rival.tv-button.is-primary "归档" looks as strong as the next step (everywhere)',
    '- Several rows have a control that says only "删除" (everywhere)',
    '- div#nameless "可以滚动" takes the focus and has no name (everywhere)',
    '- p#wide "太宽" makes the page 100 px wider than the window (900-light, 900-dark)',
    '- p#wide "太宽" makes the page 600 px wider than the window (400-light, 400-dark)',
    '- p#wide "太宽" makes the page 360 px wider than the window (640-light, 640-dark)',
    '- button#skipped "跳过" is never reached by Tab (everywhere)',
    '- button#unmarked "无焦点" looks the same with and without the focus (everywhere)',
  ]);
});

journey('the screen check names a bar that hides what has the focus', async ({ openWindow }) => {
  const page = await openSheet(openWindow);
  const rows = Array.from({ length: 40 }, (_, row) => `<p><button>第 ${row} 行</button></p>`).join('');
  const bar = '<footer style="position: sticky; bottom: 0; height: 80px; background: white"></footer>';
  await page.setContent(pageOf(rows + bar));
  await expect(checkScreen(page, 'covered')).rejects.toThrow('- footer lies over what has the focus');
  await page.addStyleTag({ content: 'html { scroll-padding-bottom: 80px }' });
  await checkScreen(page, 'uncovered');
});

journey('the screen check looks for the next step in the first screen', async ({ openWindow }) => {
  const page = await openSheet(openWindow);
  const below = '<p style="height: 1000px">很长的说明</p><button class="tv-button is-primary">提交</button>';
  await page.setContent(pageOf(below));
  const report = await checkScreen(page, 'hidden-step').then(String, (error: Error) => error.message);
  expect(report.split('\n').slice(1)).toEqual(['- button.tv-button.is-primary "提交" lies below the first screen (everywhere)']);
  // What is to be filled in comes before it.
  await page.setContent(pageOf(`<label>姓名<input></label>${below}`));
  await checkScreen(page, 'seen-step');
});

journey('the screen check names what a page locks while it reads by itself', async ({ openWindow }) => {
  const page = await openSheet(openWindow);
  await page.setContent(pageOf('<button id="copy">复制邀请码</button>'));
  await page.evaluate(() => {
    document.addEventListener('visibilitychange', () => {
      const button = document.querySelector('button');
      button?.setAttribute('disabled', '');
      setTimeout(() => button?.removeAttribute('disabled'));
    });
  });
  await expect(checkScreen(page, 'locked')).rejects.toThrow('- button "复制邀请码" is locked (while it reads again)');
});

journey('the screen check accepts what scrolls, is shortened on purpose or stands behind a dialog', async ({ openWindow }) => {
  const page = await openSheet(openWindow);
  await page.setContent(
    pageOf(`
      <p style="width: 60px; overflow: hidden; text-overflow: ellipsis; white-space: nowrap">一行缩短的长长的字</p>
      <div style="overflow: auto"><p style="width: 2000px">一行可以滚动的字</p></div>
      <span style="position: absolute; width: 1px; height: 1px; overflow: hidden">只读给屏幕阅读器</span>
      <div role="tablist" aria-label="分类"><button role="tab" aria-selected="true">一</button><button role="tab" tabindex="-1">二</button></div>
      <button disabled>停用</button><input aria-label="姓名" style="outline: none">`),
  );
  await checkScreen(page, 'sound');
  await page.setContent(pageOf('<button>后面</button><dialog aria-label="确认"><button>确认</button></dialog>'));
  await page.evaluate(() => document.querySelector('dialog')?.showModal());
  await checkScreen(page, 'sound-dialog');
});
