document.documentElement.classList.remove('is-workbench-loading');
