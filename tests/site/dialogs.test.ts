import { beforeEach, expect, test } from 'vitest';
import { useSite } from './site.ts';

const site = useSite();

beforeEach(() => site.openBare('<input id="field"><script>results = []; heard = []</script>'));

async function show(call: string, wait = 300): Promise<void> {
  await site.run(`void ${call}.then((result) => results.push(result))`);
  await site.pass(wait);
}

/** What has settled since the last look, once closing dialogs have had their time. */
async function results(): Promise<boolean[]> {
  await site.pass(200);
  return site.run('results.splice(0)');
}

const press = (key: string) => site.page.keyboard.press(key);

test('the short forms have their titles, icons and buttons', async () => {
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
    await show(call);
    const parts = await site.run<string[]>(
      `[...document.querySelectorAll('.show :is(.modal-title, .dialog-icon, .dialog-message, .btn)')]
        .map((part) => part.textContent || part.classList[1])`,
    );
    expect(parts.join(' | ')).toBe(shown);
    await press('Enter');
    expect(await results()).toEqual([true]);
  }
});

test('a dialog is answered once, and settles when it has left the page', async () => {
  await show("showDialog({ onConfirm: () => heard.push('yes'), onCancel: () => heard.push('no') })");
  await site.page.dblclick('.dialog-confirm-btn');
  await press('Escape');
  await press('Enter');
  await site.pass(199);
  expect(await site.run('[results, heard]')).toEqual([[], ['yes']]);
  await site.pass(1);
  expect([await site.run('results'), await site.texts('.modal-overlay')]).toEqual([[true], []]);
});

test('the ways to say no, and those that can be barred', async () => {
  const beside = () => site.page.mouse.click(5, 5);
  const ways = [
    beside,
    () => press('Escape'),
    () => site.page.click('.modal-close'),
    () => site.page.click('.dialog-cancel-btn'),
    () => site.run("dispatchEvent(new Event('beforeunload'))"),
  ];
  for (const way of ways) {
    await show("showConfirm('Текст')");
    await way();
    expect(await results()).toEqual([false]);
  }
  await show('showDialog({ closeOnEscape: false, closeOnOverlay: false })');
  await beside();
  await press('Escape');
  await site.page.focus('.dialog-confirm-btn');
  await press('Shift+Enter');
  expect(await results()).toEqual([]);
});

test('Enter on "Отмена" cancels, even if one got there before the dialog gave out its focus', async () => {
  await show("showConfirmDelete('Товар')");
  await press('Shift+Tab');
  await press('Enter');
  expect(await results()).toEqual([false]);

  await show("showConfirmDelete('Товар')", 10);
  await site.page.focus('.dialog-cancel-btn');
  await site.pass(300);
  await press('Enter');
  expect(await results()).toEqual([false]);
});

test('only the topmost dialog hears a key', async () => {
  await show("showConfirmDelete('Товар')");
  await show("showAlert('Сверху')");
  await press('Enter');
  expect([await results(), await site.texts('.modal-title')]).toEqual([[true], ['Удаление']]);
  await press('Escape');
  expect(await results()).toEqual([false]);
});

test('the Enter that asks for a deletion does not confirm it, however long it is held', async () => {
  await site.run(
    "void (field.onkeydown = () => showConfirmDelete('Товар').then((result) => results.push(result)))",
  );
  await site.page.focus('#field');
  for (const _ of [1, 2, 3]) {
    await site.page.keyboard.down('Enter');
    await site.pass(250);
  }
  await site.page.keyboard.up('Enter');
  expect([await results(), await site.texts('.modal-title')]).toEqual([[], ['Удаление']]);
  await press('Enter');
  expect([await results(), await site.run('document.activeElement.id')]).toEqual([[true], 'field']);
});

test('the second half of the double click that asks for a deletion answers nothing', async () => {
  await show("showConfirmDelete('Товар')");
  for (const under of ['.dialog-confirm-btn', '.dialog-cancel-btn']) {
    await site.page.hover(under);
    await site.page.mouse.down({ clickCount: 2 });
    await site.page.mouse.up({ clickCount: 2 });
  }
  expect([await results(), await site.texts('.modal-title')]).toEqual([[], ['Удаление']]);
});
