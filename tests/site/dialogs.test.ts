/*
 * Drives the site's dialogs in a real browser and checks how they look, which answer they return
 * and when. Each test starts on a bare page with two global arrays: openDialog adds a dialog's
 * result to `results` once its promise settles, and `heard` collects callback calls. The page
 * clock stands still between calls, so a test moves it forward to let a dialog open, close and
 * return its answer. takeResults empties `results`, so each check sees only the answers since the
 * one before.
 */
import { beforeEach, expect, test } from 'vitest';
import { useSite } from './site.ts';

const site = useSite();

beforeEach(() => site.openTestPage('<input id="field"><script>results = []; heard = []</script>'));

async function openDialog(call: string, wait = 300): Promise<void> {
  // `void` keeps the pending promise out of the script's value. Otherwise Playwright would wait
  // for an answer that the test has yet to give.
  await site.run(`void ${call}.then((result) => results.push(result))`);
  await site.advanceClock(wait);
}

/** Waits until closed dialogs have returned their results. Returns the results since the last call. */
async function takeResults(): Promise<boolean[]> {
  await site.advanceClock(200);
  return site.run('results.splice(0)');
}

const pressKey = (key: string) => site.page.keyboard.press(key);

test('each short function shows its own title, icon and buttons', async () => {
  const forms = {
    "showAlert('Текст')": 'Информация | icon-info | Текст | ОК',
    "showAlert('Текст', 'question')": 'Уведомление | icon-question | Текст | ОК',
    "showSuccess('Текст')": 'Готово | icon-success | Текст | ОК',
    "showError('<b>Текст</b>', '')": 'Ошибка | icon-error | Текст | ОК',
    "showConfirm('Текст')": 'Подтверждение | icon-question | Текст | Отмена | Подтвердить',
    "showConfirmDelete('Текст', '')": 'Удаление | icon-trash | Текст | Отмена | Удалить',
    "showConfirmDelete('Текст. ')":
      'Удаление | icon-trash | Текст. Это действие нельзя отменить | Отмена | Удалить',
    "showDialog({ title: 'Так', message: 'Текст', icon: false })": 'Так | Текст | ОК',
  };
  for (const [call, shown] of Object.entries(forms)) {
    await openDialog(call);
    // Parts come in document order. The icon has no text, so its second class name stands for it,
    // as in "icon-info".
    const parts = await site.run<string[]>(
      `[...document.querySelectorAll('.show :is(.modal-title, .dialog-icon, .dialog-message, .btn)')]
        .map((part) => part.textContent || part.classList[1])`,
    );
    expect(parts.join(' | ')).toBe(shown);
    await pressKey('Enter');
    expect(await takeResults()).toEqual([true]);
  }
});

test('a dialog takes only the first answer, and returns it when it has left the page', async () => {
  // The double click, Escape and Enter offer several answers, but only the first may reach a
  // callback. The callback is heard at once, while the promise settles exactly 200 ms later, when
  // the overlay is gone.
  await openDialog("showDialog({ onConfirm: () => heard.push('yes'), onCancel: () => heard.push('no') })");
  await site.page.dblclick('.dialog-confirm-btn');
  await pressKey('Escape');
  await pressKey('Enter');
  await site.advanceClock(199);
  expect(await site.run('[results, heard]')).toEqual([[], ['yes']]);
  await site.advanceClock(1);
  expect([await site.run('results'), await site.texts('.modal-overlay')]).toEqual([[true], []]);
});

test('a dialog can be cancelled in five ways, and two of them can be switched off', async () => {
  const clickOutside = () => site.page.mouse.click(5, 5);
  const waysToRefuse = [
    clickOutside,
    () => pressKey('Escape'),
    () => site.page.click('.modal-close'),
    () => site.page.click('.dialog-cancel-btn'),
    () => site.run("dispatchEvent(new Event('beforeunload'))"),
  ];
  for (const way of waysToRefuse) {
    await openDialog("showConfirm('Текст')");
    await way();
    expect(await takeResults()).toEqual([false]);
  }
  await openDialog('showDialog({ closeOnEscape: false, closeOnOverlay: false })');
  await clickOutside();
  await pressKey('Escape');
  // With both refusals switched off, Shift+Enter on the confirm button must not answer either, so
  // the list stays empty.
  await site.page.focus('.dialog-confirm-btn');
  await pressKey('Shift+Enter');
  expect(await takeResults()).toEqual([]);
});

test('Enter on "Отмена" cancels, even if the button gets the focus before the dialog sets its own', async () => {
  await openDialog("showConfirmDelete('Товар')");
  await pressKey('Shift+Tab');
  await pressKey('Enter');
  expect(await takeResults()).toEqual([false]);

  // After 10 ms the dialog has not yet set its own focus. The test focuses the cancel button
  // first, then lets 300 ms pass to prove that this choice is not overridden.
  await openDialog("showConfirmDelete('Товар')", 10);
  await site.page.focus('.dialog-cancel-btn');
  await site.advanceClock(300);
  await pressKey('Enter');
  expect(await takeResults()).toEqual([false]);
});

test('only the topmost dialog reacts to keys', async () => {
  await openDialog("showConfirmDelete('Товар')");
  await openDialog("showAlert('Сверху')");
  await pressKey('Enter');
  // Enter answered the upper dialog with true, and the title left on the page belongs to the lower
  // one, which Escape then cancels.
  expect([await takeResults(), await site.texts('.modal-title')]).toEqual([[true], ['Удаление']]);
  await pressKey('Escape');
  expect(await takeResults()).toEqual([false]);
});

test('the Enter that opens a deletion dialog does not confirm it, even if the key is held down', async () => {
  // Without `void` the script's value would be the handler itself, and Playwright would call it at
  // once.
  await site.run(
    "void (field.onkeydown = () => showConfirmDelete('Товар').then((result) => results.push(result)))",
  );
  await site.page.focus('#field');
  for (const _ of [1, 2, 3]) {
    // Repeated `down` without `up` sends key events marked as repeats, like a key that is held.
    // The three presses cover 750 ms, long enough for the dialog to open and take the focus.
    await site.page.keyboard.down('Enter');
    await site.advanceClock(250);
  }
  await site.page.keyboard.up('Enter');
  expect([await takeResults(), await site.texts('.modal-title')]).toEqual([[], ['Удаление']]);
  await pressKey('Enter');
  expect([await takeResults(), await site.run('document.activeElement.id')]).toEqual([[true], 'field']);
});

test('the second click of a double click that opens a deletion dialog does not answer it', async () => {
  await openDialog("showConfirmDelete('Товар')");
  for (const under of ['.dialog-confirm-btn', '.dialog-cancel-btn']) {
    await site.page.hover(under);
    // A click count of 2 marks this as the second click of a double click, without sending a first
    // one.
    await site.page.mouse.down({ clickCount: 2 });
    await site.page.mouse.up({ clickCount: 2 });
  }
  expect([await takeResults(), await site.texts('.modal-title')]).toEqual([[], ['Удаление']]);
});
