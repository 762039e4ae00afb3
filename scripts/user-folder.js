// npm runs scripts in the package's folder; the user stands in another one.
process.chdir(process.env['INIT_CWD'] ?? '.');
